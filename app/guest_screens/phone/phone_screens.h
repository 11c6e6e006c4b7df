#pragma once

#include "cloud/core/remote_booth.h"
#include "core/page_handle.h"
#include "guest_screens/start/template_selection_model.h"

// The pages before the first photo, as guests' phones see and steer them.

// A page's group belongs to the phones if it began there: this argument goes from page to page.
inline const QString phoneSession = QStringLiteral("remoteBoothSessionId");
inline QVariantMap phoneSessionOf(const QVariantMap &arguments) {
    return arguments.contains(phoneSession) ? QVariantMap{{phoneSession, arguments[phoneSession]}} : QVariantMap();
}

RemoteScreen welcomeOnPhones(RemoteBooth &booth, const EventOfToday &today, Navigator &navigator, PageHandle &page);
RemoteScreen templatesOnPhones(RemoteBooth &booth, TemplateSelectionModel &model, PageHandle &page);

inline QString newPhoneScope() { return QUuid::createUuid().toString(QUuid::WithoutBraces); }
