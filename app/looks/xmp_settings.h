#pragma once

#include <QHash>
#include <QList>
#include <QString>
#include <array>

// A preset's adjustments as they stand in the file, for the whole photo only: what lies inside a mask or an added look
// has the same names and would overwrite them.
class XmpSettings {
public:
    explicit XmpSettings(const QByteArray &preset); // throws if it is no XML

    // The last of the names that has a number; programs of different age use different ones.
    double number(std::initializer_list<const char *> names, double fallback = 0) const;
    bool flag(const char *name) const { return texts_.value(name).compare("true", Qt::CaseInsensitive) == 0; }
    QString text(const char *name) const { return texts_.value(name); }

private:
    QHash<QString, QString> texts_;
};

// From 0 to 1 in both directions; straight between its points.
class ToneCurve {
public:
    ToneCurve() = default;                                          // changes nothing
    ToneCurve(const XmpSettings &settings, const QString &channel); // "": all three

    double at(double value) const;
    bool isStraight() const;

private:
    QList<std::pair<double, double>> points_;
};
