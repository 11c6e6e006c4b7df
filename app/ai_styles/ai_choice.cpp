/*
 * Settles which frames of a design are painted in which AI style. One fixed list of names decides
 * what counts as a style, and frameStyles() drops whatever is not in it. It walks only the frames
 * that photoFrames() lets through, so a hidden frame or one without a photo at hand gets no style.
 */
#include "ai_styles/ai_choice.h"

const QStringList &aiStyles() {
    static const QStringList styles{"anime",
                                    "bighead",
                                    "retro_comic",
                                    "felt_doll",
                                    "diorama",
                                    "perler_beads",
                                    "paper_cut",
                                    "balloon_person",
                                    "cyberpunk",
                                    "royal_oil",
                                    "spacewalk",
                                    "hologram",
                                    "storybook",
                                    "sugar_cookie",
                                    "pet_party",
                                    "chibi_anime",
                                    "sticker_journal",
                                    "color_powder",
                                    "new_year_print",
                                    "colored_pencil",
                                    "ugly_cute_doodle",
                                    "pop_naive",
                                    "hand_drawn_graffiti",
                                    "retro_magazine",
                                    "miniature_people",
                                    "playful_graffiti",
                                    "impasto_oil_3d",
                                    "minimal_ink",
                                    "childlike_crayon",
                                    "charcoal_sketch"};
    return styles;
}

bool isKnownStyle(const QString &style) { return aiStyles().contains(style); }

QList<TemplateElement> photoFrames(const Template &design, int photos) {
    QList<TemplateElement> frames;
    for (const TemplateElement &element : design.elements) {
        const int photo = slotIndexOf(element);
        // With three photos the indexes 0 to 2 pass. AiStyle::stylizeFrames() indexes its list of
        // photos by the same number without another check and relies on this range.
        if (element.visible && element.type == ElementType::Photo && photo >= 0 && photo < photos) frames << element;
    }
    return frames;
}

QMap<QString, QString> frameStyles(const Template &design, int photos, const AiChoice &choice) {
    QMap<QString, QString> styles;
    for (const TemplateElement &frame : photoFrames(design, photos)) {
        const QString general = choice.followTemplate ? frame.aiStyle.value_or(QString()) : choice.style;
        // value() falls back to the general style only where the frame has no entry. An entry
        // therefore wins even if it names no known style, and the frame is then left out below,
        // whatever the template says.
        const QString style = choice.frames.value(frame.id, general);
        if (isKnownStyle(style)) styles[frame.id] = style;
    }
    return styles;
}
