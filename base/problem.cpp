/*
 * Joins the text for people and the technical reason into what(), and turns other exceptions into
 * a Problem.
 */
#include "base/problem.h"

namespace {

std::string forTheLog(const QString &text, const QString &reason) {
    return (reason.isEmpty() ? text : text + " (" + reason + ")").toStdString();
}

} // namespace

Problem::Problem(const QString &text, const QString &code, const QString &reason)
    : std::runtime_error(forTheLog(text, reason)), text_(text), code_(code) {}

Problem Problem::of(const std::exception &error) {
    // Keeps its own text and code; any other error gets an empty code.
    if (const auto *problem = dynamic_cast<const Problem *>(&error)) return *problem;
    return Problem(QStringLiteral("操作没有完成，请再试一次"), {}, QString::fromUtf8(error.what()));
}
