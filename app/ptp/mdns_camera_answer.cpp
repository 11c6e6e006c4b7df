/*
 * Builds the multicast DNS question for PTP cameras and turns the datagrams that answer it into a
 * list of cameras. An answer spreads one camera over several records: a pointer names it, a
 * service gives port and host, a text its properties, an address the host's IP. So
 * readMdnsCameraAnswer() first gathers all records in a Found, whatever their order, and joins
 * them by lower-case names afterwards. All reading goes through DnsReader, which turns broken at
 * the datagram's end instead of failing, so the loops have to ask isBroken().
 */
#include "ptp/mdns_camera_answer.h"

#include <QtEndian>

namespace {

enum RecordType { Address = 1, Pointer = 12, Text = 16, Service = 33 };

// DNS names ignore the case of letters.
QString keyOf(const QStringList &labels) { return labels.join('.').toLower(); }

// Reads within the datagram only: past its end there are zeros, and `isBroken` holds.
class DnsReader {
public:
    // Keeps a reference only: the bytes must outlive the reader.
    explicit DnsReader(const QByteArray &bytes, qsizetype at = 0) : bytes_(bytes), at_(at) {}

    // Having read exactly to the end is not broken yet, only having gone beyond it.
    bool isBroken() const { return at_ > bytes_.size(); }
    qsizetype at() const { return at_; }
    void skip(qsizetype count) { at_ += count; }
    int byte() { return at_++ < bytes_.size() ? quint8(bytes_[at_ - 1]) : 0; }
    int number() {
        // Taken first by itself, as C++ doesn't say which operand of | is evaluated first. 0x01
        // and then 0x02 give 258.
        const int high = byte();
        return high << 8 | byte();
    }

    // Its parts. A name may end with a pointer to where it goes on, and that one, too: but not for ever, and without
    // the whole becoming longer than a name can be.
    QStringList name() {
        constexpr int longest = 255; // with the lengths of its parts, and its end
        QStringList labels;
        qsizetype end = -1;
        for (int jumps = 0, size = 1; jumps < 32 && !isBroken();) {
            const int length = byte();
            if (length == 0) break;
            if (length >= 0xC0) {
                // The two highest bits mark a pointer, the other 14 are an offset from the
                // datagram's start: C0 0C leads to byte 12.
                const int target = (length & 0x3F) << 8 | byte();
                // Only the first jump counts: what follows the name in its record lies right after
                // that pointer, wherever the later ones lead.
                if (end < 0) end = at_;
                at_ = target;
                ++jumps;
            } else {
                size += 1 + length;
                if (size > longest) {
                    // Makes the reader broken, so that the caller's loop over the records ends.
                    at_ = bytes_.size() + 1;
                    return {};
                }
                labels << QString::fromUtf8(bytes_.mid(at_, length));
                at_ += length;
            }
        }
        if (end >= 0) at_ = end;
        return labels;
    }

private:
    const QByteArray &bytes_;
    qsizetype at_;
};

// Keys come from keyOf(), so that records spelled in different case still meet. The instances keep
// their spelling, since it is shown.
struct Found {
    QList<QStringList> instances;
    QHash<QString, std::pair<int, QString>> services; // port and host
    QHash<QString, QHostAddress> addresses;
    QHash<QString, QHash<QString, QString>> properties;
};

// The reader is a copy, so the caller's stays where it is. "a=b=c" becomes a with the value "b=c";
// an entry without a name before the sign, or without a sign, is a key as a whole, with an empty
// value. Of equal keys the last one stays.
QHash<QString, QString> textsOf(DnsReader reader, qsizetype end, const QByteArray &bytes) {
    QHash<QString, QString> texts;
    while (reader.at() < end) {
        const int length = reader.byte();
        if (length == 0 || reader.at() + length > end) break;
        const QString text = QString::fromUtf8(bytes.mid(reader.at(), length));
        reader.skip(length);
        const qsizetype equals = text.indexOf('=');
        equals > 0 ? texts.insert(text.left(equals), text.mid(equals + 1)) : texts.insert(text, {});
    }
    return texts;
}

void readRecord(DnsReader &reader, const QByteArray &bytes, Found &found) {
    const QStringList name = reader.name();
    const int type = reader.number();
    reader.skip(6); // class and time to live
    const int length = reader.number();
    const qsizetype end = reader.at() + length;
    if (reader.isBroken() || end > bytes.size()) return reader.skip(bytes.size() + 1);
    // A second reader over the whole datagram, not over a cut-out: pointers within names count
    // from its start. The first one goes on to the next record, however much of this one is
    // understood.
    DnsReader data(bytes, reader.at());
    reader.skip(length);
    if (type == Pointer) {
        found.instances << data.name();
    } else if (type == Service && length >= 6) {
        data.skip(4); // priority and weight
        const int port = data.number();
        found.services[keyOf(name)] = {port, keyOf(data.name())};
    } else if (type == Text) {
        found.properties[keyOf(name)] = textsOf(data, end, bytes);
    } else if (type == Address && length == 4) {
        found.addresses[keyOf(name)] = QHostAddress(qFromBigEndian<quint32>(bytes.constData() + data.at()));
    }
}

// The instance must not be empty. {"Studio", "_ptp", "_tcp", "local"} is shown as "Studio", but
// {"_ptp", "_tcp", "local"} as "_ptp._tcp".
QString shownName(const QStringList &instance) {
    if (instance.size() == 1 || (!instance[0].isEmpty() && !instance[0].startsWith('_'))) return instance[0];
    return instance.join('.').remove(".local");
}

} // namespace

QByteArray mdnsCameraQuestion() {
    // The lengths are given because of the zeros within: without them the text would end at the
    // first. 17 is 1+4, 1+4, 1+5 and the closing zero.
    const QByteArray service("\x04_ptp\x04_tcp\x05local\0", 17);
    return QByteArray("\0\0\0\0\0\2\0\0\0\0\0\0", 12) + service + QByteArray("\0\x0C\0\1", 4) + service +
           QByteArray("\0\x21\0\1", 4);
}

QList<MdnsCameraAnswer> readMdnsCameraAnswer(const QByteArray &datagram, const QHostAddress &sender) {
    DnsReader reader(datagram);
    reader.skip(2);
    const bool isAnswer = reader.number() & 0x8000;
    const int questions = reader.number();
    int records = reader.number();
    // Answers, authorities and additional records have the same form and follow each other, so one
    // loop reads them all.
    records += reader.number();
    records += reader.number();
    if (reader.isBroken() || !isAnswer) return {};
    for (int i = 0; i < questions && !reader.isBroken(); ++i) {
        reader.name();
        reader.skip(4);
    }
    Found found;
    for (int i = 0; i < records && !reader.isBroken(); ++i)
        readRecord(reader, datagram, found);

    QList<MdnsCameraAnswer> cameras;
    for (const QStringList &instance : std::as_const(found.instances)) {
        const QString key = keyOf(instance);
        // Without a service record there is no port to connect to. A missing address is no
        // hindrance: then the sender's is taken.
        if (instance.isEmpty() || !found.services.contains(key)) continue;
        const auto [port, host] = found.services[key];
        cameras << MdnsCameraAnswer{shownName(instance), found.addresses.value(host, sender), port,
                                    found.properties.value(key)};
    }
    return cameras;
}

QString cameraMakerOf(const QString &name) {
    static const std::pair<const char *, QStringList> makers[] = {{"Canon", {"canon", "eos", "cbl"}},
                                                                  {"Nikon", {"nikon", "d3", "d5", "d7", "d8"}},
                                                                  {"Sony", {"sony", "a7", "a1", "a9"}},
                                                                  {"Fuji", {"fuji", "x-t", "x100"}}};
    // The first row with a match wins, so the order of the rows decides about a name that contains
    // signs of two makers.
    for (const auto &[maker, signs] : makers)
        for (const QString &sign : signs)
            if (name.contains(sign, Qt::CaseInsensitive)) return maker;
    return "Unknown";
}
