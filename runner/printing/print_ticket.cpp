/*
 * Packs a queue's print settings into one Base64 text of compact JSON and unpacks it again.
 * Writing adds a version and the queue's name; reading refuses a text in which either differs, so
 * one printer's settings can't reach another. Both functions spell the same keys, so a renamed key
 * has to change in both.
 */
#include "runner/printing/print_ticket.h"

#include "base/json.h"

namespace {
constexpr qsizetype longestTicket = 16 * 1024 * 1024;
}

QString makePrintTicket(const QString &queue, const PrintSettings &settings) {
    QJsonObject options;
    for (auto option = settings.options.begin(); option != settings.options.end(); ++option)
        options[option.key()] = option.value();
    const PrintPaper &paper = settings.paper;
    // The margins in beside are not written, so a paper read back has them at zero.
    const QJsonObject page{{"name", paper.name},
                           {"width", paper.size.width()},
                           {"height", paper.size.height()},
                           {"landscape", paper.landscape}};
    return json::compact(QJsonObject{{"version", 1}, {"printerID", queue}, {"settings", options}, {"page", page}})
        .toBase64();
}

PrintSettings readPrintTicket(const QString &queue, const QString &ticket) {
    const PrintError damaged(PrintError::Invalid, "打印设置已损坏，请重新打开系统打印设置");
    if (ticket.size() > longestTicket) throw damaged;
    // By default Qt skips characters outside the alphabet; with this option a stray line break
    // makes the result false.
    const auto bytes = QByteArray::fromBase64Encoding(ticket.toUtf8(), QByteArray::AbortOnBase64DecodingErrors);
    const auto object = bytes ? json::parseObject(*bytes) : std::nullopt;
    if (!object || (*object)["version"] != 1 || !(*object)["printerID"].isString() ||
        !(*object)["settings"].isObject() || !(*object)["page"].isObject())
        throw damaged;
    if ((*object)["printerID"].toString() != queue)
        throw PrintError(PrintError::Invalid, "打印设置属于另一台打印机，请重新选择");

    PrintSettings settings;
    const QJsonObject options = json::object(*object, u"settings");
    // Options that aren't texts are dropped without an error.
    for (auto option = options.begin(); option != options.end(); ++option)
        if (option.value().isString()) settings.options[option.key()] = option.value().toString();
    const QJsonObject page = json::object(*object, u"page");
    settings.paper = {json::text(page, u"name"), QSizeF(json::number(page, u"width"), json::number(page, u"height")),
                      json::flag(page, u"landscape")};
    // QSizeF::isEmpty is true as soon as one side is zero or negative.
    if (settings.paper.name.isEmpty() || settings.paper.size.isEmpty()) throw damaged;
    return settings;
}
