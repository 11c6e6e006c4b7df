/*
 * Joins the models of the print centre's sections and keeps printers and history fresh. A refresh
 * runs every ten seconds and whenever the user asks; it loads the history first, then the
 * printers. Signals of the parts are passed on as the centre's own, and the event chosen in the
 * monitor or the records is handed to the matching reprint model.
 */
#include "print_screens/print_centre_view_model.h"

#include <QPointer>

using namespace std::chrono_literals;

namespace {

void logProblem(const Problem &problem) { qWarning().noquote() << "[PrintQueue]" << problem.logged(); }

} // namespace

PrintCentreViewModel::PrintCentreViewModel(Booth booth, const PageHandle &page)
    : service_(booth.desk.service), booth_(booth), monitor_(booth.desk, booth.events), numberReprint_(booth.desk),
      photoReprint_(booth.desk), options_(booth.desk, booth.latestPrint), profiles_(booth.desk, booth.paper) {
    connect(&service_.printers(), &PrinterList::changed, this, &PrintCentreViewModel::printersChanged);
    connect(&service_, &PrinterService::holdsChanged, this, &PrintCentreViewModel::printersChanged);
    connect(&monitor_, &PrintTaskMonitorModel::changed, this, &PrintCentreViewModel::jobsChanged); // at its pace
    connect(&monitor_, &PrintTaskMonitorModel::changed, this, [this] { numberReprint_.setEvent(monitor_.eventId()); });
    // The connection above reports only later changes, so the event already chosen is handed over
    // here.
    numberReprint_.setEvent(monitor_.eventId());
    page.repeat(*this, 10s, [this] { async::detach(this, refresh(false), logProblem); });
}

void PrintCentreViewModel::setSection(int section) {
    section_ = section;
    // The records are created at the first visit and then kept, so their signal is connected just
    // once.
    if (section == Records && !records_) {
        records_ = std::make_unique<PrintRecordsModel>(booth_.desk, booth_.events);
        connect(records_.get(), &PrintRecordsModel::changed, this,
                [this] { photoReprint_.setEvent(records_->eventId()); });
    }
    // Runs at each change of section, so the records also learn when they are left.
    if (records_) records_->setShown(section == Records);
    emit sectionChanged();
}

void PrintCentreViewModel::refreshPrinters() { async::detach(this, refresh(true), logProblem); }

QCoro::Task<> PrintCentreViewModel::refresh(bool asked) {
    const QPointer self = this;
    // Only a refresh the user asked for shows as listing; the repeated one stays unseen.
    listing_ = asked;
    emit printersChanged();
    QString problem;
    try {
        co_await service_.history().load();
    } catch (const std::exception &error) {
        // A failed history doesn't stop the refresh: its text is kept and the printers are still
        // looked up.
        problem = Problem::of(error).text();
    }
    if (!self) co_return;
    // Jobs are announced only if the text differs from the last one, so a lasting failure doesn't
    // signal every ten seconds; a good load clears it.
    if (std::exchange(problem_, problem) != problem) emit jobsChanged();
    co_await service_.printers().refresh(asked ? 0ms : 8000ms);
    if (!self) co_return;
    listing_ = false;
    emit printersChanged();
}
