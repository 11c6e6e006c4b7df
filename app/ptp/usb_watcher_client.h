#pragma once

#include <QProcess>
#include <QTimer>
#include <chrono>
#include <memory>
#include <optional>

// Tells when a camera comes to or leaves the USB bus, as the helper program plug_watch sees it.
class UsbWatcherClient : public QObject {
    Q_OBJECT

public:
    enum class UsbEvent { initialPresent, attached, detached };
    Q_ENUM(UsbEvent)

    explicit UsbWatcherClient(QString program, std::chrono::milliseconds restartAfter = std::chrono::seconds(3));
    ~UsbWatcherClient() override;

    static QString besideThisProgram();

    bool start(); // false: there is no such program
    std::optional<bool> present() const { return present_; }

signals:
    void happened(UsbEvent event);
    void gaveUp(); // it ended again and again: somebody else has to look for cameras

private:
    void readLine(const QByteArray &line);
    void onExit();

    const QString program_;
    QProcess process_;
    QTimer restart_;
    std::optional<bool> present_;
    int exits_ = 0;
};
