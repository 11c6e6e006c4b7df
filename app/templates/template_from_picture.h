#pragma once

#include "templates/template.h"
#include "templates/template_asset.h"

struct DesignedTemplate {
    Template design;
    TemplateAsset picture;
};

// A designed picture as a template: its paper is as large as the picture, and a photo lies behind each of its openings.
// Long work for a worker; throws with a message for the operator, such as when it finds no opening.
DesignedTemplate templateFromPicture(const QByteArray &file, const QString &fileName, const QString &templateId);

// One more than the highest number behind a name of this group: 粉色婚礼-007 gives 8.
int nextGroupNumber(const QStringList &names, const QString &group);
