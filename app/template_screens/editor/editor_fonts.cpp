#include "template_screens/editor/editor_fonts.h"

#include <QPointer>

namespace {

QVariantMap choice(const QString &family, const QString &name, bool imported = false) {
    return {{"family", family}, {"name", name}, {"imported", imported}};
}

} // namespace

EditorFonts::EditorFonts(EditorState &document, FontCatalog &fonts, NoticeService &notices)
    : document_(document), fonts_(fonts), notices_(notices) {
    for (const auto signal : {&EditorState::changed, &EditorState::selectionChanged})
        connect(&document, signal, this, &EditorFonts::changed);
    connect(&fonts, &FontCatalog::changed, this, &EditorFonts::changed);
}

QString EditorFonts::family() const {
    const TemplateElement *selected = document_.selected();
    return selected ? selected->fontFamily.value_or(QString()) : QString();
}

// Ours first, then the operator's. What a template names stays visible, even if nobody can draw it here.
QVariantList EditorFonts::choices() const {
    QVariantList all{choice({}, "系统默认")};
    const QString own = family();
    if (!own.isEmpty() && !fonts_.resolveFamily(own)) {
        const FontEntry *known = fonts_.find(own);
        all << choice(own, known ? fontDisplayName(*known) + "（暂不可用）" : own);
    }
    for (const bool imported : {false, true})
        for (const FontEntry &font : fonts_.registeredFonts())
            if (font.isImported == imported)
                all << choice(font.family, fontDisplayName(font) + (imported ? "（导入）" : ""), imported);
    return all;
}

QString EditorFonts::hint() const {
    const FontEntry *font = fonts_.find(family());
    if (font && !font->disabledReason.isEmpty())
        return fontDisplayName(*font) + "已停用：" + font->disabledReason + "当前使用系统字体替代，请更换字体。";
    if (!font && !family().isEmpty()) return "这款字体已不在本机，当前使用系统字体替代，请更换字体。";
    if (font && font->isImported) return "「" + fontDisplayName(*font) + "」由你自行导入，请确认已获得商用授权。";
    return "名称为软件目录编号；原字体与许可见“设置 → 关于 → 字体来源与授权”。";
}

QVariantMap EditorFonts::imported() const {
    const FontEntry *font = fonts_.find(family());
    if (!font || !font->isImported) return {};
    return {{"number", font->number}, {"name", fontDisplayName(*font)}};
}

void EditorFonts::importFonts(const QStringList &files) {
    async::detach(this, importNow(files), [this](const Problem &problem) { notices_.problem(problem.text()); });
}

QCoro::Task<> EditorFonts::importNow(QStringList files) {
    NoticeService &notices = notices_;
    const FontImport result = co_await fonts_.importFonts(files);
    QStringList lines = result.refused;
    if (result.count > 0) lines.prepend(QString("已导入 %1 个字体").arg(result.count));
    const auto tone = result.count == 0          ? NoticeService::Problem
                      : result.refused.isEmpty() ? NoticeService::Success
                                                 : NoticeService::Info;
    if (!lines.isEmpty()) notices.show(lines.join('\n'), tone);
}

void EditorFonts::deleteImported(int number) {
    for (const FontEntry &font : fonts_.allFonts())
        if (font.number == number && font.isImported)
            return async::detach(this, deleteNow(font),
                                 [this](const Problem &problem) { notices_.problem(problem.text()); });
}

QCoro::Task<> EditorFonts::deleteNow(FontEntry font) {
    const QPointer self = this;
    co_await fonts_.deleteImportedFont(font.number);
    if (!self) co_return;
    if (family() == font.family) {
        TemplateElement element = *document_.selected();
        element.fontFamily.reset();
        document_.update(element);
    }
    notices_.success("已删除「" + fontDisplayName(font) + "」");
}
