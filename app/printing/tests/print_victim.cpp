// A booth that orders one print after another until it is killed: see kill_test.cpp.
// print_victim FOLDER FIRST ICC: says each number when its order was accepted. Every third photo becomes a strip sheet
// in the printer's colours.

#include "base/wait.h"
#include "print_booth.h"
#include "printing/inside/strip_sheet.h"
#include "printing/paper/paper_ledger.h"

#include <QFile>
#include <QGuiApplication>
#include <cstdio>

int main(int argc, char **argv) {
    const QGuiApplication application(argc, argv);
    const QString folder = application.arguments().value(1);
    QFile photo(folder + "/photo.jpg");
    if (!photo.open(QIODevice::ReadOnly)) return 1;

    PrintBooth booth(folder);
    PaperLedger paper(folder + "/paper", booth.store);
    QObject::connect(&booth.service, &PrinterService::jobEnded, &paper, [&](const PrintJob &job) {
        async::detach(&paper, paper.bookEnded(std::make_shared<PrintJob>(job)), [](const Problem &) {});
    });
    async::wait(paper.load()); // books what was left out
    PrinterProfile strips = adaptedToStrips(profileOf("dyesub"), true);
    strips.iccEnabled = true;
    strips.iccFile = booth.service.iccProfiles().import(application.arguments().value(3));
    PrintRequest request;
    request.image = photo.readAll();
    for (int number = application.arguments().value(2).toInt();; ++number) {
        request.sessionRef = "pho_" + QString::number(number);
        request.profiles = number % 3 == 0 ? QList{strips} : QList{profileOf("photo"), profileOf("second")};
        async::wait(booth.service.submitPrint(request));
        std::printf("%d\n", number);
        std::fflush(stdout);
    }
}
