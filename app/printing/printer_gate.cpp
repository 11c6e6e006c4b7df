/*
 * Each printer has a line of places that their jobs own, and its front place is woken whenever one
 * joins or leaves or a hold ends, provided no hold is left.
 */
#include "printing/printer_gate.h"

PrinterGate::Place::Place(PrinterGate &gate, QString printer) : gate_(gate), printer_(std::move(printer)) {
    turn_.start();
    gate_.lines_[printer_].places.push_back(this);
    gate_.letNextThrough(printer_);
}

PrinterGate::Place::~Place() {
    std::erase(gate_.lines_[printer_].places, this);
    wake();
    gate_.letNextThrough(printer_);
}

QCoro::Task<> PrinterGate::Place::wait() {
    const QFuture<void> turn = turn_.future();
    if (!turn.isFinished()) co_await turn;
}

void PrinterGate::Place::wake() {
    // Finishes the promise once only, since letNextThrough() can wake the same front place
    // repeatedly.
    if (!turn_.future().isFinished()) turn_.finish();
}

void PrinterGate::release(const QString &printer) {
    --lines_[printer].holds;
    letNextThrough(printer);
}

void PrinterGate::letNextThrough(const QString &printer) {
    const Line &line = lines_[printer];
    if (line.holds == 0 && !line.places.empty()) line.places.front()->wake();
}
