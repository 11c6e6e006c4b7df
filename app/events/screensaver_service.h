#pragma once

#include "base/async.h"
#include "platform/preferences/preferences_store.h"

#include <QObject>
#include <QTimer>

enum class ScreensaverTransition { Fade, SlideLeft, SlideRight, KenBurns };

struct ScreensaverImage {
    QString id, name, path;
    bool operator==(const ScreensaverImage &) const = default;
};

// The carousel of pictures that invites guests: which ones, how they change, and which of them is shown now. It knows
// files only; whoever shows a picture decodes it.
class ScreensaverService : public QObject {
    Q_OBJECT

public:
    struct Settings {
        bool isEnabled = true;
        int seconds = 5; // for each picture
        ScreensaverTransition transition = ScreensaverTransition::Fade;
        bool showClock = true, showBrand = true;
        bool operator==(const Settings &) const = default;
    };

    ScreensaverService(PreferencesStore &preferences, const QString &dataFolder);
    QCoro::Task<> load(); // once, at the start

    const QList<ScreensaverImage> &images() const { return images_; }
    const ScreensaverImage *current() const;
    const ScreensaverImage *next() const; // after the current one
    int currentIndex() const { return index_; }
    void step(int by); // around the end
    bool isShown() const { return settings_.isEnabled && !images_.isEmpty(); }

    const Settings &settings() const { return settings_; }
    void change(const Settings &settings);
    QCoro::Task<> reset(); // the settings; the pictures stay

    // Copies a picture into the booth's folder. Throws with a message for the operator.
    QCoro::Task<> add(QString file, QString name);
    QCoro::Task<> remove(QString id);

    // Takes the place of the theme before it, once it is stored, and is shown at once.
    QCoro::Task<> applyTheme(QString theme, QString file, QString name);
    static QString themeImageId(const QString &theme) { return "ss-builtin-welcome-v3-" + theme; }

    // The pictures change only while somebody sees them.
    void setWatched(const QObject *viewer, bool isWatched);

signals:
    void changed();

private:
    QCoro::Task<> store(ScreensaverImage image, QString file);
    QCoro::Task<> save();
    void update();
    void restart();

    PreferencesStore &preferences_;
    const QString folder_;
    QList<ScreensaverImage> images_;
    int index_ = 0;
    qint64 added_ = 0;
    Settings settings_;
    QSet<const QObject *> viewers_;
    QTimer timer_{this};
};
