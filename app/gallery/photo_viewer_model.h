#pragma once

#include "gallery/gallery_item.h"
#include "gallery/gallery_printing.h"

#include <QAbstractListModel>
#include <QtQml/qqmlregistration.h>

// What PhotoViewer shows and does: one of several photos, and copies of it.
class PhotoViewerModel : public QAbstractListModel {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by a page's model")
    Q_PROPERTY(int current MEMBER current_ NOTIFY currentChanged)
    Q_PROPERTY(int count READ count NOTIFY currentChanged)
    Q_PROPERTY(int copies MEMBER copies_ WRITE setCopies NOTIFY printChanged)
    Q_PROPERTY(int mostCopies MEMBER mostCopies CONSTANT)
    Q_PROPERTY(bool printing MEMBER isPrinting_ NOTIFY printChanged)
    Q_PROPERTY(QVariant printerPicker READ printerPicker CONSTANT)    // a PrinterPickerModel
    Q_PROPERTY(bool styleable READ isStyleable NOTIFY currentChanged) // a print whose AI styles can be changed

public:
    static constexpr int mostCopies = 20;

    enum Content { Prints, Photos }; // old prints don't name their template, single photos have none
    using Test = std::function<bool(const GalleryItem &)>;
    PhotoViewerModel(GalleryItems photos, Content content, int start, GalleryPrinting &printing, Test isStyleable = {})
        : photos_(std::move(photos)), content_(content), isStyleable_(std::move(isStyleable)), current_(start),
          printing_(printing), picker_(printing.newPicker()) {}

    int count() const { return int(photos_.size()); }
    void setCopies(int copies);
    QVariant printerPicker() { return QVariant::fromValue(&picker_); }
    Q_INVOKABLE void print();
    Q_INVOKABLE void askForCode();
    bool isStyleable() const;
    // A print that was made of one of them. Whoever still looks at that one gets to see it.
    void add(const QString &madeOf, const GalleryItemRef &print);
    Q_INVOKABLE void style() { emit styleAsked(*photos_[size_t(current_)]); }

    int rowCount(const QModelIndex & = {}) const override { return count(); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

signals:
    void currentChanged();
    void printChanged();
    void codeAsked(const QString &eventId, const BatchId &batch);
    void styleAsked(const GalleryItem &photo);

private:
    QCoro::Task<> printNow(GalleryPrinting::Order order);

    GalleryItems photos_;
    const Content content_;
    const Test isStyleable_;
    int current_;
    int copies_ = 1;
    bool isPrinting_ = false;
    GalleryPrinting &printing_;
    PrinterPickerModel picker_;
};
