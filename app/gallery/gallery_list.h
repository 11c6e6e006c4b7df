/*
 * Declares the list model behind the gallery's pages. Filters are written through setters that
 * share set(), which rebuilds the rows and then emits filterChanged, while countChanged follows
 * changes of the rows themselves. Rows and waiting prints are held apart, and what a view sees
 * comes from rows_ alone.
 */
#pragma once

#include "gallery/gallery_service.h"
#include "templates/template_service.h"

#include <QAbstractListModel>
#include <QtQml/qqmlregistration.h>

// The gallery's prints as a page shows them: filtered, searched and sorted. New ones take their place without moving
// what the operator looks at: those that belong above it wait until he comes there.
class GalleryList : public QAbstractListModel {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by a page's model")
    Q_PROPERTY(QString event MEMBER event_ WRITE setEvent NOTIFY filterChanged)
    Q_PROPERTY(Printed printed MEMBER printed_ WRITE setPrinted NOTIFY filterChanged)
    Q_PROPERTY(bool favouritesOnly MEMBER favouritesOnly_ WRITE setFavouritesOnly NOTIFY filterChanged)
    Q_PROPERTY(bool importedOnly MEMBER importedOnly_ WRITE setImportedOnly NOTIFY filterChanged)
    Q_PROPERTY(QString query MEMBER query_ WRITE setQuery NOTIFY filterChanged)
    Q_PROPERTY(Order order MEMBER order_ WRITE setOrder NOTIFY filterChanged)
    Q_PROPERTY(int firstSeen MEMBER firstSeen_ WRITE setFirstSeen) // the row at the top of the view
    Q_PROPERTY(bool loading READ isLoading NOTIFY countChanged)
    Q_PROPERTY(int count READ count NOTIFY countChanged)
    Q_PROPERTY(int importedCount READ importedCount NOTIFY countChanged) // of the event, whatever else is chosen
    Q_PROPERTY(int printedCount READ printedCount NOTIFY countChanged)

public:
    // All switches this filter off; the other two ask whether the print count is above zero.
    enum Printed { All, PrintedOnly, UnprintedOnly };
    Q_ENUM(Printed)
    enum Order { NumberAsc, NumberDesc, PrintAsc, Newest };
    // Cast by value to GalleryOrder when prints are compared, so both enums must give the same
    // number to the same order.
    Q_ENUM(Order)
    enum Role {
        // Starting at UserRole keeps these clear of the roles that Qt defines itself.
        Path = Qt::UserRole,
        Title,
        EventName,
        TemplateName,
        Size,
        Time,
        Thumbnail,
        PrintCount,
        Favourite,
        Imported
    };

    GalleryList(GalleryService &gallery, EventService &events, TemplateService &templates);

    void setEvent(const QString &eventId); // empty: all
    void setPrinted(Printed printed);
    void setFavouritesOnly(bool only);
    void setImportedOnly(bool only);
    void setQuery(const QString &query);
    void setOrder(Order order);
    void setFirstSeen(int row);

    const QString &event() const { return event_; }
    // In the order of the view, so a row number from a page is an index into it. Prints that wait
    // are not in it, and an index holds only until the next change.
    const GalleryItems &rows() const { return rows_; }
    bool isLoading() const { return gallery_.isLoading(); }
    int count() const { return int(rows_.size()); }
    int importedCount() const;
    int printedCount() const;

    // A flat list: a row has no children, so a valid parent gets 0.
    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : count(); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

signals:
    void filterChanged();
    void countChanged();

private:
    template <class T>
    void set(T &field, const T &value);
    void sortAnew();
    void apply(const GalleryItemRef &before, const GalleryItemRef &now);
    void insert(const GalleryItemRef &print);
    void remove(const GalleryItemRef &print);
    bool passes(const GalleryItem &print) const;
    bool isOfEvent(const GalleryItem &print) const;
    bool precedes(const GalleryItemRef &a, const GalleryItemRef &b) const;

    // Held by reference, so the three services must outlive the list.
    GalleryService &gallery_;
    EventService &events_;
    TemplateService &templates_;
    // An empty text switches its filter off; query_ is stored trimmed.
    QString event_, query_;
    Printed printed_ = All;
    bool favouritesOnly_ = false, importedOnly_ = false;
    Order order_ = NumberAsc;
    // While this is 0 the view is at its top and new prints go in at once.
    int firstSeen_ = 0;
    // rows_ stays sorted by precedes(), on which insert() relies; waiting_ is in order of arrival.
    GalleryItems rows_, waiting_;
};
