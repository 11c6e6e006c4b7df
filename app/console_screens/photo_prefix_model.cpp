/*
 * Reads and saves the four prefixes of photo numbers as a list of strings. save() cleans and
 * checks the typed texts, saveNow() writes them, and end() closes each attempt with a problem key
 * or an empty one.
 */
#include "console_screens/photo_prefix_model.h"

#include <QPointer>

PhotoPrefixModel::PhotoPrefixModel(AppConfig &config) : config_(config) {
    connect(&config_, &AppConfig::changed, this, &PhotoPrefixModel::changed);
}

QStringList PhotoPrefixModel::prefixes() const {
    const PhotoNumberPrefixes &now = config_.settings().photoNumberPrefixes;
    // The order is a contract with save(), which reads the same four places by index 0 to 3.
    return {now.desktop, now.photographer, now.cloud, now.composed};
}

void PhotoPrefixModel::save(const QStringList &typed) {
    if (saving_) return;
    // value() gives an empty string for a missing place, so a short list goes on to the check
    // below. " ab " becomes "AB".
    const auto prefix = [&typed](int source) { return typed.value(source).trimmed().toUpper(); };
    const PhotoNumberPrefixes prefixes{prefix(0), prefix(1), prefix(2), prefix(3)};
    if (!prefixes.isValid()) return end("prefix_rule");
    saving_ = true;
    problem_.clear();
    emit changed();
    async::detach(this, saveNow(prefixes), [this](const Problem &) { end("prefix_not_saved"); });
}

QCoro::Task<> PhotoPrefixModel::saveNow(PhotoNumberPrefixes prefixes) {
    const QPointer self = this;
    auto saving = config_.change([prefixes](Settings &settings) { settings.photoNumberPrefixes = prefixes; });
    const bool isSaved = co_await saving;
    if (!self) co_return;
    // An empty key means that there is no problem.
    end(isSaved ? QString() : "prefix_not_saved");
    // Follows end(), so a listener finds saving_ already false.
    if (isSaved) emit saved();
}

void PhotoPrefixModel::end(const QString &problem) {
    saving_ = false;
    problem_ = problem;
    emit changed();
}
