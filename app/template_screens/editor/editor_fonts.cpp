/*
 * Tells the editor which fonts the selected text can have and what to say about its present one,
 * and imports or deletes the operator's own fonts. Nothing is stored here: each property is worked
 * out anew from the selection and the font catalog, with family() as the base of the others, so
 * signals from both are passed on as changed(). Imports and deletions run as detached coroutines
 * whose problems become notices.
 */
#include "template_screens/editor/editor_fonts.h"

#include "templates/travelling_fonts.h"

#include <QPointer>

namespace {

QVariantMap choice(const QString &family, const QString &name, const char *key = "") {
    return {{"family", family}, {"name", name}, {"key", key}};
}

} // namespace

EditorFonts::EditorFonts(EditorState &document, FontCatalog &fonts, NoticeService &notices)
    : document_(document), fonts_(fonts), notices_(notices) {
    // Both matter: another element may be selected, or the selected one may get another font.
    for (const auto signal : {&EditorState::changed, &EditorState::selectionChanged})
        connect(&document, signal, this, &EditorFonts::changed);
    connect(&fonts, &FontCatalog::changed, this, &EditorFonts::changed);
}

QString EditorFonts::family() const {
    const TemplateElement *selected = document_.selected();
    const std::optional<QString> named = selected ? selected->fontFamily : std::nullopt;
    // The catalog's name for the font if it resolves, else the name the template gives, else
    // empty.
    return fonts_.resolveFamily(named).value_or(named.value_or(QString()));
}

// Ours first, then the operator's. What a template names stays visible, even if nobody can draw it here.
QVariantList EditorFonts::choices() const {
    // The empty family stands for the default font.
    QVariantList all{choice({}, {}, "tpl_font_default")};
    const QString own = family();
    // The list below holds registered fonts only, so a family that does not resolve is added here;
    // otherwise the current value would be missing from its own list. The label is the catalog's
    // name for it, or the foreign font's name, or failing both the bare family.
    if (!own.isEmpty() && !fonts_.resolveFamily(own)) {
        const FontEntry *known = fonts_.find(own);
        const QString foreign = nameOfForeignFont(own);
        all << (known               ? choice(own, fontDisplayName(*known), "tpl_font_missing")
                : foreign.isEmpty() ? choice(own, own)
                                    : choice(own, foreign, "tpl_font_missing"));
    }
    // Collected apart, so that they can follow ours under a heading. The heading has an empty
    // family like the default and differs from it by its key.
    QVariantList imported;
    for (const FontEntry &font : fonts_.registeredFonts())
        if (font.isImported)
            imported << choice(font.family, fontDisplayName(font), "tpl_font_imported");
        else
            all << choice(font.family, fontDisplayName(font));
    if (!imported.isEmpty()) all << choice({}, {}, "tpl_font_heading") << imported;
    return all;
}

QVariantMap EditorFonts::hint() const {
    const FontEntry *font = fonts_.find(family());
    const QString foreign = nameOfForeignFont(family());
    // The order decides: a foreign font the catalog lacks is named first, then come no font at all
    // and a font that is gone. For a known font, being disabled outweighs being imported, so the
    // reason is seen.
    if (!font && !foreign.isEmpty()) return {{"key", "tpl_font_foreign"}, {"name", foreign}};
    if (!font) return {{"key", family().isEmpty() ? "tpl_font_hint" : "tpl_font_gone"}};
    const char *key = !font->disabledReason.isEmpty() ? "tpl_font_disabled"
                      : font->isImported              ? "tpl_font_own"
                                                      : "tpl_font_hint";
    return {{"key", key}, {"name", fontDisplayName(*font)}, {"reason", font->disabledReason}};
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
    // Taken before the wait because this object may be destroyed during it; after co_await nothing
    // here uses a member.
    NoticeService &notices = notices_;
    const FontImport result = co_await fonts_.importFonts(files);
    QStringList lines = result.refused;
    if (result.count > 0) lines.prepend(QString("已导入 %1 个字体").arg(result.count));
    // Two imported and one refused give the Info tone, the count, then the refusal. With neither
    // there is no notice.
    const auto tone = result.count == 0          ? NoticeService::Problem
                      : result.refused.isEmpty() ? NoticeService::Success
                                                 : NoticeService::Info;
    if (!lines.isEmpty()) notices.show(lines.join('\n'), tone);
}

void EditorFonts::deleteImported(int number) {
    // Numbers of fonts that were not imported are passed over, so those cannot be deleted from
    // here.
    for (const FontEntry &font : fonts_.allFonts())
        if (font.number == number && font.isImported)
            return async::detach(this, deleteNow(font),
                                 [this](const Problem &problem) { notices_.problem(problem.text()); });
}

// Takes the entry by value: its name and family are needed after the catalog has dropped it.
QCoro::Task<> EditorFonts::deleteNow(FontEntry font) {
    const QPointer self = this;
    co_await fonts_.deleteImportedFont(font.number);
    // Members are used from here on, so the object must still be there.
    if (!self) co_return;
    // Asked after the wait, so it concerns what is selected now. If that text used the deleted
    // font, it goes back to the default.
    if (const TemplateElement *text = document_.selected(); text && isFamilyOf(font, text->fontFamily.value_or(""))) {
        TemplateElement element = *document_.selected();
        element.fontFamily.reset();
        document_.update(element);
    }
    notices_.success("已删除「" + fontDisplayName(font) + "」");
}
