// A booth that orders one print after another until it is killed: see kill_test.cpp.
// print_victim FOLDER FIRST: says each number when its order was accepted.

#include "base/wait.h"
#include "print_booth.h"

#include <QFile>
#include <QGuiApplication>
#include <cstdio>

int main(int argc, char **argv) {
    const QGuiApplication application(argc, argv);
    const QString folder = application.arguments().value(1);
    QFile photo(folder + "/photo.jpg");
    if (!photo.open(QIODevice::ReadOnly)) return 1;

    PrintBooth booth(folder);
    PrintRequest request;
    request.image = photo.readAll();
    request.profiles = {profileOf("photo"), profileOf("second")};
    for (int number = application.arguments().value(2).toInt();; ++number) {
        request.sessionRef = "pho_" + QString::number(number);
        async::wait(booth.service.submitPrint(request));
        std::printf("%d\n", number);
        std::fflush(stdout);
    }
}
