#include "core/log_redaction.h"

#include <QRegularExpression>

namespace {

struct Rule {
    QRegularExpression pattern;
    QString replacement;
};

// In this order: a later rule sees what the earlier ones left.
const QList<Rule> &rules() {
    constexpr auto anyCase = QRegularExpression::CaseInsensitiveOption;
    static const QList<Rule> all = {
        {QRegularExpression(R"(-----BEGIN [A-Z0-9 ]*PRIVATE KEY-----.*?-----END [A-Z0-9 ]*PRIVATE KEY-----)",
                            QRegularExpression::DotMatchesEverythingOption),
         "[私钥已隐藏]"},
        {QRegularExpression(R"(\bBearer\s+[^\s"',;]+)", anyCase), "Bearer [已隐藏]"},
        // Other headers may hold blanks in their value, such as "Basic dXNlcg==": it goes up to the end of the line.
        {QRegularExpression(R"((authorization[ \t]*:[ \t]*+)(?!Bearer |["'])[^\r\n"']+)", anyCase), R"(\1[已隐藏])"},
        {QRegularExpression(
             R"re((["']?(?:authorization|x-machine-token|api[_-]?key|access[_-]?key(?:[_-]?(?:id|secret))?|)re"
             R"re(ossAccessKeyId|secretAccessKey|deviceSecret|secret|machineToken|password|passwd|sessionToken|token|)re"
             R"re(signature|credential)["']?\s*[:=]\s*)(?:"(?:[^"\\\r\n]|\\.)*"|'[^'\r\n]*'|[^\s,;}]+))re",
             anyCase),
         R"(\1[已隐藏])"},
        {QRegularExpression(R"((https?://[^\s"'<>?]+)\?[^\s"'<>]+)", anyCase), R"(\1?[查询参数已隐藏])"},
        {QRegularExpression(R"(/(Users|home)/[^/\s]+)"), R"(/\1/[用户])"},
        {QRegularExpression(R"([a-z]:\\Users\\[^\\\s]+)", anyCase), R"(C:\Users\[用户])"},
        {QRegularExpression(R"((?<![A-Za-z0-9])1[3-9]\d{9}(?![A-Za-z0-9]))"), "[手机号已隐藏]"},
    };
    return all;
}

} // namespace

QString redactForReport(QString text) {
    for (const Rule &rule : rules())
        text.replace(rule.pattern, rule.replacement);
    return text;
}
