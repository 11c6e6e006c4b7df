#pragma once

#include "console_screens/display_model.h"
#include "console_screens/language_model.h"

// What the settings page shows: a model for each subject.
class SettingsModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(LanguageModel *language READ language CONSTANT)
    Q_PROPERTY(DisplayModel *display READ display CONSTANT)

public:
    SettingsModel(std::unique_ptr<LanguageModel> language, std::unique_ptr<DisplayModel> display)
        : language_(std::move(language)), display_(std::move(display)) {}

    LanguageModel *language() const { return language_.get(); }
    DisplayModel *display() const { return display_.get(); }

private:
    const std::unique_ptr<LanguageModel> language_;
    const std::unique_ptr<DisplayModel> display_;
};
