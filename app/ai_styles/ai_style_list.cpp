/*
 * Gives pages the style names and, for a name, the address of its shipped sample picture.
 */
#include "ai_styles/ai_style_list.h"

#include "ai_styles/ai_choice.h"
#include "platform/app_paths/app_paths.h"

QStringList AiStyleList::all() { return aiStyles(); }

QUrl AiStyleList::sample(const QString &style) {
    return QUrl::fromLocalFile(AppPaths::shipped("assets/ai_styles/" + style + ".jpg"));
}
