#include "print_screens/print_centre_view_model.h"

#include <QPointer>

using namespace std::chrono_literals;

namespace {

void logProblem(const Problem &problem) { qWarning().noquote() << "[PrintQueue]" << problem.logged(); }

} // namespace

PrintCentreViewModel::PrintCentreViewModel(Booth booth, const PageHandle &page)
    : service_(booth.service), booth_(booth), monitor_(booth.service, booth.events, booth.notices),
      numberReprint_(booth.service, booth.notices), photoReprint_(booth.service, booth.notices),
      options_(booth.service, booth.profiles, booth.notices, booth.latestPrint),
      profiles_({booth.profiles, booth.service, booth.notices}, booth.paper) {
    connect(&service_.printers(), &PrinterList::changed, this, &PrintCentreViewModel::printersChanged);
    connect(&monitor_, &PrintTaskMonitorModel::changed, this, &PrintCentreViewModel::jobsChanged); // at its pace
    page.repeat(*this, 10s, [this] { async::detach(this, refresh(false), logProblem); });
}

void PrintCentreViewModel::setSection(int section) {
    section_ = section;
    if (section == Records && !records_)
        records_ = std::make_unique<PrintRecordsModel>(booth_.service, booth_.events, booth_.notices);
    emit sectionChanged();
}

void PrintCentreViewModel::refreshPrinters() { async::detach(this, refresh(true), logProblem); }

QCoro::Task<> PrintCentreViewModel::refresh(bool asked) {
    const QPointer self = this;
    listing_ = asked;
    emit printersChanged();
    QString problem;
    try {
        co_await service_.history().load();
    } catch (const std::exception &error) {
        problem = Problem::of(error).text();
    }
    if (!self) co_return;
    if (std::exchange(problem_, problem) != problem) emit jobsChanged();
    co_await service_.printers().refresh(asked ? 0ms : 8000ms);
    if (!self) co_return;
    listing_ = false;
    emit printersChanged();
}
