#pragma once

#include <QTest>

// Waits for what will come, on a busy machine too. Where all is well that costs nothing.
bool waitFor(const auto &condition) { return QTest::qWaitFor(condition, 60'000); }
