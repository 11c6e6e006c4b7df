#include "cloud/album/web_page.h"

#include "base/files.h"
#include "base/json.h"

#include <QRegularExpression>

static QString webFile(const QString &name) { return QString::fromUtf8(readFile(":/album/" + name)); }

WebPage::WebPage(const QString &file) : html_(webFile(file)) {
    static const QRegularExpression link(R"re(<link rel="stylesheet" href="(.+?)">|<script src="(.+?)"></script>)re");
    for (auto found = link.match(html_); found.hasMatch(); found = link.match(html_)) {
        const QString style = found.captured(1), script = found.captured(2);
        html_.replace(found.capturedStart(), found.capturedLength(),
                      script.isEmpty() ? "<style>\n" + webFile(style) + "</style>"
                                       : "<script>\n" + webFile(script) + "</script>");
    }
}

QByteArray WebPage::with(const QString &title, const QJsonObject &data) const {
    QString page = html_;
    page.replace("{{title}}", title.toHtmlEscaped().replace('{', "&#123;"));
    page.replace("{{data}}", json::compact(data).replace('<', "\\u003c"));
    return page.toUtf8();
}
