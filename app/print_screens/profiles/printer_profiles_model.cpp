#include "print_screens/profiles/printer_profiles_model.h"

#include "printing/test_prints.h"

#include <QPointer>

namespace {

void logProblem(const Problem &problem) { qWarning().noquote() << "[PrinterProfile]" << problem.logged(); }

} // namespace

PrinterProfilesModel::PrinterProfilesModel(PrinterProfileEditorModel::Booth booth, PaperLedger &paper)
    : booth_(booth), paper_(paper) {
    connect(&booth_.profiles, &PrinterProfileService::changed, this, &PrinterProfilesModel::show);
    connect(&booth_.service.printers(), &PrinterList::changed, this, [this] {
        if (!rows_.isEmpty()) emit dataChanged(index(0), index(rowCount() - 1)); // printers' names
        listPapers();
    });
    async::detach(this, load(), logProblem);
}

QCoro::Task<> PrinterProfilesModel::load() {
    const QPointer self = this;
    try {
        co_await booth_.profiles.load();
    } catch (const std::exception &error) {
        if (self) booth_.notices.problem("打印配置读取失败：" + Problem::of(error).text());
    }
    if (!self) co_return;
    loading_ = false;
    show();
}

void PrinterProfilesModel::show() {
    beginResetModel();
    rows_ = booth_.profiles.profiles();
    endResetModel();
    listPapers();
    emit changed();
}

// The printers that there are, and those that only profiles know.
void PrinterProfilesModel::listPapers() {
    QList<std::pair<QString, QString>> printers;
    QSet<QString> known;
    const auto add = [&](const QString &id, const QString &name) {
        if (id.isEmpty() || isVirtualPrinter(id) || known.contains(printerKey(id))) return;
        known << printerKey(id);
        printers << std::pair(id, name);
    };
    for (const PrinterInfo &printer : booth_.service.printers().printers())
        add(printer.id, printer.name);
    for (const PrinterProfile &profile : rows_)
        add(profile.printerId, profile.printerName);
    const auto isShown = [](const auto &card, const auto &printer) { return card->is(printer.first); };
    if (std::equal(papers_.begin(), papers_.end(), printers.begin(), printers.end(), isShown)) return;
    const auto gone = std::exchange(papers_, {}); // until the page has let them go
    for (const auto &[id, name] : printers)
        papers_.push_back(std::make_unique<PaperStockModel>(paper_, booth_.notices, id, name));
    emit papersChanged();
}

QVariantList PrinterProfilesModel::papers() const {
    QVariantList papers;
    for (const auto &paper : papers_)
        papers << QVariant::fromValue(paper.get());
    return papers;
}

void PrinterProfilesModel::create() { async::detach(this, createNow(), logProblem); }

QCoro::Task<> PrinterProfilesModel::createNow() {
    const QPointer self = this;
    const QList<PrinterInfo> printers = booth_.service.printers().printers();
    if (printers.isEmpty()) {
        booth_.notices.info("请先连接打印机");
        co_return;
    }
    const QString name = "新配置", printerId = printers.first().id, printerName = printers.first().name;
    NoticeService &notices = booth_.notices;
    try {
        auto creating = booth_.profiles.create(name, printerId, printerName);
        const PrinterProfile profile = co_await creating;
        notices.success("配置已创建，请编辑详细设置");
        if (self) edit(profile.id);
    } catch (const std::exception &error) {
        notices.problem("新建失败: " + Problem::of(error).text());
    }
}

void PrinterProfilesModel::edit(const QString &profileId) {
    const auto profile = booth_.profiles.byId(profileId);
    if (!profile) return;
    editor_ = std::make_unique<PrinterProfileEditorModel>(booth_, *profile);
    connect(editor_.get(), &PrinterProfileEditorModel::saved, this, &PrinterProfilesModel::closeEditor);
    emit editorChanged();
}

void PrinterProfilesModel::closeEditor() {
    if (PrinterProfileEditorModel *closed = editor_.release()) closed->deleteLater(); // it may be calling
    emit editorChanged();
}

void PrinterProfilesModel::duplicate(const QString &profileId) {
    async::detach(this, duplicateNow(profileId), logProblem);
}

QCoro::Task<> PrinterProfilesModel::duplicateNow(QString profileId) {
    NoticeService &notices = booth_.notices;
    try {
        auto copying = booth_.profiles.duplicate(profileId);
        const PrinterProfile copy = co_await copying;
        notices.success("已复制配置: " + copy.displayName);
    } catch (const std::exception &error) {
        notices.problem("复制失败: " + Problem::of(error).text());
    }
}

void PrinterProfilesModel::remove(const QString &profileId) { async::detach(this, removeNow(profileId), logProblem); }

QCoro::Task<> PrinterProfilesModel::removeNow(QString profileId) {
    NoticeService &notices = booth_.notices;
    const bool isThere = booth_.profiles.byId(profileId).has_value();
    try {
        auto removing = booth_.profiles.remove(profileId);
        co_await removing;
        notices.success(isThere ? "配置已删除并保存" : "该配置已删除");
    } catch (const std::exception &error) {
        notices.problem("删除失败，配置已保留：" + Problem::of(error).text());
    }
}

void PrinterProfilesModel::printTestPage(const QString &profileId) {
    if (const auto profile = booth_.profiles.byId(profileId)) async::detach(this, test(*profile), logProblem);
}

QCoro::Task<> PrinterProfilesModel::test(PrinterProfile profile) {
    NoticeService &notices = booth_.notices;
    notices.info("正在提交测试页到 " + profile.printerName + "...");
    try {
        auto printing = printProfileTestPage(booth_.service, profile);
        co_await printing;
        notices.success("测试页已提交：" + profile.printerName + "（观察四边白边是否均匀）");
    } catch (const std::exception &error) {
        notices.problem("测试页打印失败: " + Problem::of(error).text());
    }
}

QVariant PrinterProfilesModel::data(const QModelIndex &index, int role) const {
    const PrinterProfile &profile = rows_[index.row()];
    switch (role) {
    case ProfileId:
        return profile.id;
    case Name:
        return profile.displayName;
    case IsDefault:
        return profile.isDefault;
    case Details: {
        QString printer = profile.printerName;
        for (const PrinterInfo &known : booth_.service.printers().printers())
            if (known.id == profile.printerId) printer = known.name;
        return QStringList{printer, profile.paperSize, QString::number(profile.copies) + "份",
                           profile.colorPrint ? "彩色" : "黑白"}
            .join(" · ");
    }
    default:
        return {};
    }
}

QHash<int, QByteArray> PrinterProfilesModel::roleNames() const {
    return {{ProfileId, "profileId"}, {Name, "name"}, {Details, "details"}, {IsDefault, "isDefault"}};
}
