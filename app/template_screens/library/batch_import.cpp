/*
 * Turns picture files into templates, one after another. start() checks the input and detaches
 * run(), which awaits importOne() for each file; that reads the picture in a worker, names the
 * template and adds both to the library in one change. run() holds the service and a guarded
 * pointer to its BatchImport, so the import goes on without that object and only the counts stop.
 */
#include "template_screens/library/batch_import.h"

#include "base/worker.h"
#include "templates/asset_import.h"
#include "templates/template_from_picture.h"
#include "templates/template_series.h"

#include <QFileInfo>
#include <QPointer>

namespace {

// Looks at the library as it is now, so each import must have been added before the next one asks,
// or two would get the same number.
int nextNumber(const TemplateService &templates, const QString &series, const QString &group) {
    QStringList names;
    for (const Template &design : templates.templates())
        if (seriesOf(design) == series && groupOf(design) == group) names << design.name;
    return nextGroupNumber(names, group);
}

QCoro::Task<> importOne(TemplateService *templates, QString file, QString id, QString series, QString group) {
    const auto make = [file, id] { return templateFromPicture(readPictureFile(file), QFileInfo(file).fileName(), id); };
    DesignedTemplate made = co_await async::inWorker(make);
    // The number is padded to three digits: 7 in the group "A" gives "A-007", and 1234 stays
    // whole.
    made.design.name = QString("%1-%2").arg(group).arg(nextNumber(*templates, series, group), 3, 10, QChar('0'));
    made.design.series = series;
    made.design.group = group;
    const auto add = [made](TemplateLibrary &library) {
        library.templates << made.design;
        library.assets << made.picture;
        library.addGroup(made.design.series.value_or(QString()), made.design.group.value_or(QString()));
    };
    co_await templates->change(add);
}

} // namespace

void BatchImport::setFiles(const QStringList &files) {
    files_ = files;
    emit changed();
}

QStringList BatchImport::names() const {
    QStringList names;
    for (const QString &file : files_.first(std::min<qsizetype>(files_.size(), 5)))
        names << QFileInfo(file).fileName();
    return names;
}

void BatchImport::start() {
    // done_ is never cleared, so an object imports once; another import needs a new one.
    if (running_ || done_ || files_.isEmpty() || series_.trimmed().isEmpty() || group_.trimmed().isEmpty()) return;
    running_ = true;
    problems_.clear();
    emit changed();
    async::detach(&templates_, run(&templates_, this, files_, series_.trimmed(), group_.trimmed()),
                  [](const Problem &problem) { qWarning().noquote() << "[BatchImport]" << problem.logged(); });
}

QCoro::Task<> BatchImport::run(TemplateService *templates, QPointer<BatchImport> self, QStringList files,
                               QString series, QString group) {
    co_await templates->ensureLoaded();
    const qint64 stamp = QDateTime::currentMSecsSinceEpoch() * 1000;
    for (int i = 0; i < files.size(); ++i) {
        QString problem;
        try {
            // The files of one run share the stamp and differ by their index, ending in -0, -1 and
            // so on.
            const QString id = QString("tpl-batch-%1-%2").arg(stamp).arg(i);
            auto importing = importOne(templates, files[i], id, series, group);
            co_await importing;
        } catch (const std::exception &error) {
            problem = QFileInfo(files[i]).fileName() + "：" + Problem::of(error).text();
            qWarning().noquote() << "[BatchImport]" << problem << error.what();
        }
        // Not a return: the files that are left must still be imported.
        if (!self) continue;
        ++self->processed_;
        if (problem.isEmpty())
            ++self->created_;
        else
            self->problems_ << problem;
        emit self->changed();
    }
    if (!self) co_return;
    self->running_ = false;
    self->done_ = true;
    emit self->changed();
}
