#pragma once

#include <QProcess>
#include <optional>

// Plays one audio file at a time, as a process of its own. The newest wish wins. A machine without sound makes no
// noise about it: the log says so once.
class AudioPlayerSlot : public QObject {
    Q_OBJECT

public:
    AudioPlayerSlot();
    ~AudioPlayerSlot() override;

    void play(const QString &path); // in place of what is heard
    void stop();

signals:
    void finished(); // heard to its end, or it can't be heard

private:
    void start();
    void onEnded(const QString &problem);

    QProcess player_;
    std::optional<QString> next_; // starts when the stopped player has gone
    bool stopping_ = false;
    static inline bool isSilent_ = false; // all slots play on the same machine
};
