/*
 * Flattens a preset's XML into a map from names to texts and makes numbers and tone curves of
 * them. The XmpSettings constructor walks the document once, skipping elements that concern parts
 * of the photo; number() and ToneCurve then read the map. A ToneCurve keeps sorted points from 0
 * to 1 and interpolates between them, and without points it returns its input.
 */
#include "looks/xmp_settings.h"

#include "base/problem.h"

#include <QRegularExpression>
#include <QXmlStreamReader>
#include <algorithm>
#include <cmath>

namespace {

bool isForAPart(QStringView element) {
    return element == u"Look" || element.endsWith(u"Corrections") || element == u"CorrectionMasks" ||
           element == u"RetouchAreas" || element == u"RetouchInfo";
}

// The numbers of an element stand one below the other, each in an element of its own.
QString textBelow(QXmlStreamReader &xml) {
    // Starts inside an element and reads past its end. The added spaces keep entries apart: "0, 0"
    // and "255, 255" would otherwise run together as "0, 0255, 255".
    QString text;
    for (int depth = 1; depth > 0 && !xml.atEnd();) {
        switch (xml.readNext()) {
        case QXmlStreamReader::StartElement:
            ++depth;
            break;
        case QXmlStreamReader::EndElement:
            --depth;
            break;
        case QXmlStreamReader::Characters:
            text.append(xml.text()).append(' ');
            break;
        default:
            break;
        }
    }
    return text.trimmed();
}

} // namespace

XmpSettings::XmpSettings(const QByteArray &preset) {
    QXmlStreamReader xml(preset);
    while (!xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement) continue;
        const QString element = xml.name().toString();
        if (isForAPart(element)) {
            xml.skipCurrentElement();
            continue;
        }
        // Stored without the namespace prefix; a later attribute of the same name replaces an
        // earlier one.
        for (const QXmlStreamAttribute &attribute : xml.attributes())
            texts_[attribute.name().toString()] = attribute.value().toString();
        if (!element.startsWith("ToneCurve")) continue;
        const QString text = textBelow(xml);
        // An empty element leaves a value found earlier in place.
        if (!text.isEmpty()) texts_[element] = text;
    }
    // atEnd() is also true after an error, so the loop ends normally on broken XML and the check
    // belongs here.
    if (xml.hasError()) throw Problem("XMP 文件已损坏或不完整", "bad_xmp", xml.errorString());
}

double XmpSettings::number(std::initializer_list<const char *> names, double fallback) const {
    double result = fallback;
    for (const char *name : names) {
        bool right = false;
        const double value = texts_.value(name).trimmed().toDouble(&right);
        if (right && std::isfinite(value)) result = value;
    }
    return result;
}

ToneCurve::ToneCurve(const XmpSettings &settings, const QString &channel) {
    static const QRegularExpression number(R"([-+]?(?:\d*\.)?\d+(?:[eE][-+]?\d+)?)");
    QList<double> numbers;
    for (const char *name : {"ToneCurvePV2012", "ToneCurve"}) {
        for (auto match = number.globalMatch(settings.text((name + channel).toUtf8())); match.hasNext();)
            numbers << match.next().captured().toDouble();
        if (!numbers.isEmpty()) break;
    }
    // A curve needs two whole points; otherwise it stays empty and changes nothing.
    if (numbers.size() < 4 || numbers.size() % 2 != 0) return;
    // Points may be written up to 255 or up to 1, and the largest number decides: with 255
    // present, 128 becomes 0.502.
    const double scale = *std::max_element(numbers.begin(), numbers.end()) > 1 ? 255 : 1;
    for (qsizetype i = 0; i < numbers.size(); i += 2)
        points_ << std::pair(std::clamp(numbers[i] / scale, 0.0, 1.0), std::clamp(numbers[i + 1] / scale, 0.0, 1.0));
    std::stable_sort(points_.begin(), points_.end(), [](auto &one, auto &other) { return one.first < other.first; });
}

double ToneCurve::at(double value) const {
    if (points_.isEmpty()) return value;
    if (value <= points_.first().first) return points_.first().second;
    // Finds the first point that isn't left of the value. Between (0, 0) and (0.5, 0.6), 0.25
    // gives 0.3; beyond the ends the outer points' heights hold.
    for (qsizetype i = 1; i < points_.size(); ++i) {
        const auto [fromX, fromY] = points_[i - 1];
        const auto [toX, toY] = points_[i];
        if (value > toX) continue;
        return toX - fromX < 1e-9 ? fromY : fromY + (toY - fromY) * (value - fromX) / (toX - fromX);
    }
    return points_.last().second;
}

bool ToneCurve::isStraight() const {
    // True without points too. The tolerance is below one step of 255, about 0.0039, so 128 to 129
    // counts as a change.
    return std::all_of(points_.begin(), points_.end(),
                       [](auto &point) { return std::abs(point.first - point.second) <= 0.002; });
}
