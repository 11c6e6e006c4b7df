/*
 * Runs a Node script that opens an address as several phones, and turns the numbers it prints into
 * benchmark results. phoneFigures() collects them by phone, tellFigure() reports one of them, and
 * PHONE_FIGURE registers that with a single iteration, since the script does the measuring.
 */
#pragma once

#include <QCoreApplication>
#include <QEventLoop>
#include <QMap>
#include <QProcess>
#include <benchmark/benchmark.h>

// What a program beside this file prints for each phone that opens an address.
inline QMap<QByteArray, QByteArrayList> phoneFigures(const QString &program, const QString &address) {
    QProcess phones;
    phones.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    QEventLoop loop;
    // The loop, unlike a blocking wait, lets this thread handle its events while the script runs.
    QObject::connect(&phones, &QProcess::finished, &loop, &QEventLoop::quit);
    phones.start("node", {QCoreApplication::applicationDirPath() + "/../../app/cloud/tests/" + program, address});
    loop.exec();
    QMap<QByteArray, QByteArrayList> figures;
    // A line "old 812 1930" becomes the key "old" with 812 at position 0 and 1930 at 1.
    for (const QByteArray &line : phones.readAllStandardOutput().split('\n'))
        figures[line.split(' ').first()] = line.split(' ').mid(1);
    return figures;
}

// One of them as the result of a benchmark.
inline void tellFigure(benchmark::State &state, const QByteArrayList &figures, int figure, double goal,
                       const char *unit) {
    if (figures.size() <= figure) return state.SkipWithError("the phone does not open it");
    // The library expects seconds: 812 becomes 0.812 and is shown as 812 ms. Bytes take the same
    // way, so the label tells the true unit.
    for (auto _ : state)
        state.SetIterationTime(figures[figure].toDouble() / 1000);
    state.counters["goal"] = goal;
    state.SetLabel(unit);
}
#define PHONE_FIGURE(name, open, ...)                                                                                  \
    BENCHMARK_CAPTURE(open, "", __VA_ARGS__)->Name(name)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1)
