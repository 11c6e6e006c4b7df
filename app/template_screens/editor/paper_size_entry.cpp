#include "template_screens/editor/paper_size_entry.h"

#include <QRegularExpression>
#include <cmath>

void PaperSizeEntry::setWidthText(const QString &text) {
    widthText_ = text;
    emit changed();
}

void PaperSizeEntry::setHeightText(const QString &text) {
    heightText_ = text;
    emit changed();
}

double PaperSizeEntry::perInch(const QString &unit) const { return unit == "mm" ? 25.4 : unit == "px" ? dpi_ : 1; }

double PaperSizeEntry::toInches(const QString &text) const {
    bool isNumber = false;
    const double value = text.trimmed().toDouble(&isNumber);
    return isNumber && std::isfinite(value) && value > 0 && dpi_ > 0 ? value / perInch(unit_) : 0;
}

QString PaperSizeEntry::toText(double inches, const QString &unit) const {
    static const QRegularExpression needless(R"(\.?0+$)");
    return QString::number(inches * perInch(unit), 'f', 6).remove(needless);
}

bool PaperSizeEntry::fits() const {
    constexpr double slack = 1e-9; // 609.6 mm are 24 inches, almost
    const QSizeF size = inches();
    const auto isSide = [](double side) { return side >= 1 - slack && side <= 24 + slack; };
    return isSide(size.width()) && isSide(size.height());
}

QString PaperSizeEntry::summary() const {
    const QSizeF size = inches();
    return QString("%1 × %2 mm\n%3 × %4 px · %5 DPI")
        .arg(toText(size.width(), "mm"), toText(size.height(), "mm"))
        .arg(std::lround(size.width() * dpi_))
        .arg(std::lround(size.height() * dpi_))
        .arg(dpi_);
}

void PaperSizeEntry::start(const QSizeF &inches, int dpi) {
    unit_ = "mm";
    dpi_ = dpi;
    widthText_ = toText(inches.width(), unit_);
    heightText_ = toText(inches.height(), unit_);
    emit changed();
}

void PaperSizeEntry::chooseUnit(const QString &unit) {
    if (!isValid()) return;
    const QSizeF size = inches();
    unit_ = unit;
    widthText_ = toText(size.width(), unit);
    heightText_ = toText(size.height(), unit);
    emit changed();
}
