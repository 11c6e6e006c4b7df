#pragma once

#include "core/locale_service.h"
#include "core/navigator.h"
#include "templates/font_catalog.h"

#include <QtQml/qqmlregistration.h>

// What the booth says of itself: its documents, and the ways to its log and to the maker's support.
class AboutModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QString version READ version CONSTANT)

public:
    AboutModel(Navigator &navigator, const LocaleService &locale, const FontCatalog &fonts)
        : navigator_(navigator), locale_(locale), fonts_(fonts) {}

    QString version() const;
    Q_INVOKABLE QString documentText(const QString &id) const; // "agreement", in the language of the pages
    Q_INVOKABLE QString licences() const;                      // of what others made and the booth uses
    Q_INVOKABLE void openLog() { navigator_.openRoute("/app-log"); }
    Q_INVOKABLE void openFeedback() { navigator_.openRoute("/support"); }

private:
    Navigator &navigator_;
    const LocaleService &locale_;
    const FontCatalog &fonts_;
};
