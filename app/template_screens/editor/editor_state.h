#pragma once

#include "templates/template_library.h"

#include <QObject>
#include <QtQml/qqmlregistration.h>
#include <functional>

// The templates under edit, as working copies of the library, with the history of the one that is open. It knows no
// page and writes nothing: what is saved comes back through follow().
class EditorState : public QObject {
    Q_OBJECT
    QML_ANONYMOUS

public:
    // Takes over the library as it is now. Edits that are not saved stay, in their new series or group.
    void follow(const QList<Template> &library);

    // A change of the library's order, in all that undo() and reset() would bring back.
    void changePast(const std::function<void(TemplateLibrary &)> &edit);

    // There is always one, once follow() has brought any.
    int count() const { return int(copies_.size()); }
    int currentIndex() const { return current_; }
    const Template &at(int index) const { return copies_[index].now; }
    const Template &current() const { return at(current_); }
    const Template &opening() const { return copies_[current_].opening; } // as it was when the editor saw it first
    void open(const QString &templateId);

    const QString &selectedId() const { return selected_; }
    const TemplateElement *selected() const;
    void select(const QString &elementId); // empty: none

    // The road of every change: one step back undoes it.
    void change(const std::function<void(Template &)> &edit);
    bool canUndo() const { return !undo_.isEmpty(); }
    bool canRedo() const { return !redo_.isEmpty(); }
    void undo() { step(undo_, redo_); }
    void redo() { step(redo_, undo_); }

    void add(const TemplateElement &element); // on top of the others, and selects it
    void update(const TemplateElement &element);
    void duplicateSelected();
    void deleteSelected();
    void moveSelected(bool toFront);
    void moveLayer(const QString &elementId, int by); // 1: one up
    void reset();                                     // to how it was at opening

    // Puts the open template into the form in which it is kept, and returns it.
    Template prepareForSaving();
    QStringList editedNames() const; // of templates whose edits would be lost

signals:
    void changed();
    void selectionChanged();

private:
    struct Copy {
        Template now, stored, opening;
        bool isEdited() const;
    };
    void step(QList<Template> &from, QList<Template> &to);

    QList<Copy> copies_;
    int current_ = 0;
    QString selected_;
    QList<Template> undo_, redo_;
};
