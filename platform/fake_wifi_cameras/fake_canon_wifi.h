#pragma once

#include "platform/fake_eos_camera/fake_eos_pictures.h"

#include <QAbstractHttpServer>
#include <QHttpServerRequest>
#include <QJsonArray>
#include <QJsonObject>
#include <QTcpSocket>

// A Canon body that is used over Wi-Fi, with the habits of real ones: it refuses changes while it stores a photo, tells
// its whole state at the first question for news and later only what is new, and writes apertures as "f5.6".
class FakeCanonWifi : public QAbstractHttpServer {
public:
    explicit FakeCanonWifi(const QString &photoFolder) : pictures_(photoFolder) { pictures_.drawAhead(); }

    quint16 switchOn(quint16 port); // 0: any free one. Returns it, or 0 if it is taken.

    // What goes wrong from now on; false: not understood.
    //     PIECE [times N] late MS              requests whose path has this piece are answered later
    //     PIECE [times N] silent               or never
    //     PIECE [times N] lost                 all is done, but the connection breaks before the answer
    //     PIECE [times N] short                or in the middle of it
    //     PIECE [times N] login                a hotel's login page answers
    //     PIECE [times N] refuse STATUS TEXT   nothing is done
    //     raw jpeg | raw only | raw off        photos also, or only, as RAW
    //     storing MS                           how long it works on a photo before it tells of it
    //     away MS                              out of the Wi-Fi, and back
    //     press                                somebody takes a photo at the camera
    bool hear(const QString &line);

private:
    struct Fault {
        QString piece, action, text;
        int times = 1, value = 0;
    };
    struct Answer {
        int status = 200;
        QByteArray body = "{}", type = "application/json";
    };

    bool handleRequest(const QHttpServerRequest &request, QTcpSocket *socket) override;
    void missingHandler(const QHttpServerRequest &, QTcpSocket *) override {} // every request is handled
    std::optional<Fault> takeFault(const QString &path);
    Answer answerTo(const QHttpServerRequest &request);
    Answer change(const QHttpServerRequest &request, const QString &what);
    Answer shoot();
    void store(QByteArray photo);
    QJsonObject news();
    void leaveFor(int milliseconds);

    FakeEosPictures pictures_;
    quint16 port_ = 0;
    QList<Fault> faults_;
    QJsonObject settings_{
        {"av", QJsonObject{{"value", "f5.6"}, {"ability", QJsonArray{"f4.0", "f4.5", "f5.0", "f5.6", "f6.3", "f8.0"}}}},
        {"tv", QJsonObject{{"value", "1/125"}, {"ability", QJsonArray{"0\"5", "1/60", "1/125", "1/250"}}}},
        {"iso", QJsonObject{{"value", "auto"}, {"ability", QJsonArray{"auto", "100", "400", "1600", "16000"}}}},
        {"wb", QJsonObject{{"value", "auto"}, {"ability", QJsonArray{"auto", "daylight", "tungsten"}}}}};
    QJsonObject news_ = settings_; // that nobody has asked for yet
    QHash<QString, QByteArray> card_;
    QString raw_ = "off";
    int storing_ = 300;
    int shots_ = 0;
    bool isStoring_ = false;
    bool isLive_ = false;
};
