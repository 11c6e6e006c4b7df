#pragma once

#include "platform/preferences/preferences_store.h"

#include <QObject>

enum class ScreenLayout { landscape, portrait };

// Whether the screens are arranged for a lying or a standing display.
class ScreenLayoutService : public QObject {
    Q_OBJECT

public:
    explicit ScreenLayoutService(PreferencesStore &store) : store_(store) {}

    QCoro::Task<> load();
    ScreenLayout layout() const { return layout_; }
    QCoro::Task<> setLayout(ScreenLayout layout); // throws if it can't be saved

signals:
    void changed();

private:
    void show(ScreenLayout layout);

    PreferencesStore &store_;
    ScreenLayout layout_ = ScreenLayout::landscape;
};
