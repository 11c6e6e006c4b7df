#include <QGuiApplication>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// The main() of every benchmark program with Qt. It needs no display, and draws in software.
int main(int argc, char **argv) {
    benchmark::Initialize(&argc, argv);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_QUICK_BACKEND", "software");
    QTemporaryDir scratch; // for the gigabytes of those that nobody destroys
    qputenv("TMPDIR", scratch.path().toUtf8());
    new QGuiApplication(argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    scratch.remove();
    std::fflush(nullptr);
    std::_Exit(EXIT_SUCCESS); // the results are written; static things needn't agree on who goes first
}
