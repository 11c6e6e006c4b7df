#pragma once

#include <QObject>
#include <QSizeF>
#include <QtQml/qqmlregistration.h>

// A paper's size as it is typed, in millimetres, pixels or inches.
class PaperSizeEntry : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString unit READ unit NOTIFY changed) // "mm", "px" or "in"
    Q_PROPERTY(QString widthText MEMBER widthText_ WRITE setWidthText NOTIFY changed)
    Q_PROPERTY(QString heightText MEMBER heightText_ WRITE setHeightText NOTIFY changed)
    Q_PROPERTY(bool widthValid READ isWidthValid NOTIFY changed)
    Q_PROPERTY(bool heightValid READ isHeightValid NOTIFY changed)
    Q_PROPERTY(bool valid READ isValid NOTIFY changed)
    Q_PROPERTY(bool fits READ fits NOTIFY changed) // what printers can take
    Q_PROPERTY(QSizeF inches READ inches NOTIFY changed)
    Q_PROPERTY(QString summary READ summary NOTIFY changed)

public:
    const QString &unit() const { return unit_; }
    void setWidthText(const QString &text);
    void setHeightText(const QString &text);
    bool isWidthValid() const { return toInches(widthText_) > 0; }
    bool isHeightValid() const { return toInches(heightText_) > 0; }
    bool isValid() const { return isWidthValid() && isHeightValid(); }
    bool fits() const;
    QSizeF inches() const { return {toInches(widthText_), toInches(heightText_)}; }
    QString summary() const;

    Q_INVOKABLE void start(const QSizeF &inches, int dpi);
    Q_INVOKABLE void chooseUnit(const QString &unit); // converts what is typed; not while it is no size

signals:
    void changed();

private:
    double perInch(const QString &unit) const;
    double toInches(const QString &text) const; // 0: no size
    QString toText(double inches, const QString &unit) const;

    QString unit_ = "mm", widthText_, heightText_;
    int dpi_ = 300;
};
