#pragma once

#include "base/async.h"

#include <QByteArray>

// Pictures that are dear to make, by what they are made of. Who asks for one again gets the same, also while it is
// being made. The latest ones stay, and none that failed: an empty one did.
class KeptPictures {
public:
    explicit KeptPictures(int most) : most_(most) {}

    template <class Make>
    QCoro::Task<QByteArray> get(QString key, Make make) {
        const auto isGone = [](const Entry &entry) {
            const QFuture<QByteArray> &picture = entry.picture;
            return picture.isFinished() && (picture.resultCount() == 0 || picture.result().isEmpty());
        };
        entries_.removeIf(isGone);
        auto entry = std::find_if(entries_.begin(), entries_.end(), [&](const Entry &e) { return e.key == key; });
        QFuture<QByteArray> picture;
        if (entry != entries_.end()) {
            picture = entry->picture;
        } else {
            picture = async::Shared<QByteArray>(make()).future();
            entries_ << Entry{key, picture};
            trim();
        }
        co_return co_await picture;
    }

    // What is still being made arrives, and stays if it shall.
    void clear(bool keepRunning) {
        entries_.removeIf([=](const Entry &entry) { return !keepRunning || entry.picture.isFinished(); });
    }

private:
    struct Entry {
        QString key;
        QFuture<QByteArray> picture;
    };

    void trim() {
        const auto isFinished = [](const Entry &entry) { return entry.picture.isFinished(); };
        while (entries_.size() > most_) {
            const auto oldest = std::find_if(entries_.begin(), entries_.end(), isFinished);
            if (oldest == entries_.end()) return;
            entries_.erase(oldest);
        }
    }

    const int most_;
    QList<Entry> entries_; // the oldest first
};
