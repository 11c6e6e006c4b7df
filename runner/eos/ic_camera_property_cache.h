#pragma once

#include <QList>
#include <QMap>
#include <QVariant>
#include <optional>

// What the camera has told about its settings. It is never asked for one: it reports changes as events.
class ICCameraPropertyCache {
public:
    void setCurrent(quint32 code, quint32 value);
    void setOptions(quint32 code, const QList<quint32> &values);

    std::optional<quint32> current(quint32 code) const { return properties_.value(code).current; }
    QList<quint32> options(quint32 code) const { return properties_.value(code).options; }

    // As the application gets it: "code", "name", "valueKnown", "options" and, once known, "current". Null: unknown.
    QVariant description(quint32 code) const;
    QVariantList adjustableProperties() const; // those that a photographer sets, in a fixed order
    // All that the application is told when something has changed: "properties" as above, and, once known,
    // "batteryPercent" and "lens".
    QVariantMap report() const;
    void setLens(const QString &name);

    // Something was reported since the last call.
    bool takeChanged() { return std::exchange(changed_, false); }

private:
    struct Property {
        std::optional<quint32> current;
        QList<quint32> options;
    };
    QMap<quint32, Property> properties_;
    QString lens_;
    bool changed_ = false;
};
