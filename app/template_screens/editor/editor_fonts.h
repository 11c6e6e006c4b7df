#pragma once

#include "template_screens/editor/editor_state.h"
#include "templates/font_catalog.h"
#include "ui/notice_service.h"

// The fonts for the selected text, and those that the operator brings.
class EditorFonts : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QString family READ family NOTIFY changed)    // of the selected text, as `choices` names it
    Q_PROPERTY(QVariant choices READ choices NOTIFY changed) // of {family, name, key of a text with the name}
    Q_PROPERTY(QVariant hint READ hint NOTIFY changed) // {key of a text about the selected one's font, name, reason}
    Q_PROPERTY(QVariant imported READ imported NOTIFY changed) // the selected text's font, if it may be deleted

public:
    EditorFonts(EditorState &document, FontCatalog &fonts, NoticeService &notices);

    QString family() const;
    QVariantList choices() const;
    QVariantMap hint() const;
    QVariantMap imported() const;

    Q_INVOKABLE void importFonts(const QStringList &files);
    Q_INVOKABLE void deleteImported(int number);

signals:
    void changed();

private:
    QCoro::Task<> importNow(QStringList files);
    QCoro::Task<> deleteNow(FontEntry font);

    EditorState &document_;
    FontCatalog &fonts_;
    NoticeService &notices_;
};
