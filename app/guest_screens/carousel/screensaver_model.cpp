/*
 * Turns the carousel's images and settings into what the settings page lists, and the page's
 * wishes into calls to the carousel. Results don't come back from those calls: the carousel's
 * changed signal refreshes shown_, from which both pictures() and themes() are built. Adding files
 * and applying a theme are coroutines that may outlast the page, so they check that the model
 * still exists before they touch it again.
 */
#include "guest_screens/carousel/screensaver_model.h"

#include "platform/app_paths/app_paths.h"
#include "ui/thumbnail_provider.h"

#include <QPointer>

namespace {

const QString themeFolder = QStringLiteral("assets/welcome_themes/premium_v3/");

// The id names the theme's two picture files and ends the key of its translated name; the title
// goes into the name under which the carousel gets the picture.
constexpr std::pair<const char *, const char *> allThemes[] = {
    {"birthday_party", "生日派对"}, {"wedding_garden", "花园婚礼"}, {"retro_film", "复古胶片"},
    {"graduation", "毕业派对"},     {"neon_party", "霓虹派对"},     {"chinese_new_year", "新春主题"},
};

} // namespace

QUrl WelcomeTheme::preview() const {
    return QUrl::fromLocalFile(AppPaths::shipped(themeFolder + "previews/" + id + ".jpg"));
}

QString WelcomeTheme::background() const { return AppPaths::shipped(themeFolder + "backgrounds/" + id + ".jpg"); }

ScreensaverModel::ScreensaverModel(ScreensaverService &carousel, NoticeService &notices, const LocaleService &locale,
                                   Navigator &navigator)
    : carousel_(carousel), notices_(notices), locale_(locale), navigator_(navigator), shown_(carousel.images()) {
    connect(&carousel_, &ScreensaverService::changed, this, [this] {
        // The lists are announced if the images differ from those seen last, so that a mere step
        // or a new setting doesn't rebuild them.
        if (std::exchange(shown_, carousel_.images()) != carousel_.images()) emit picturesChanged();
        emit changed();
    });
}

QList<CarouselPicture> ScreensaverModel::pictures() const {
    QList<CarouselPicture> pictures;
    for (const ScreensaverImage &image : shown_)
        pictures << CarouselPicture{image.id, image.name, ThumbnailProvider::urlOf(QFileInfo(image.path))};
    return pictures;
}

QList<WelcomeTheme> ScreensaverModel::themes() const {
    QList<WelcomeTheme> themes;
    for (const auto &[id, title] : allThemes) {
        // A theme counts as applied as long as its picture is among the images, whichever of them
        // is showing.
        const bool isApplied = std::any_of(shown_.begin(), shown_.end(), [id = id](const ScreensaverImage &image) {
            return image.id == ScreensaverService::themeImageId(id);
        });
        themes << WelcomeTheme{id, title, isApplied};
    }
    return themes;
}

void ScreensaverModel::add(const QStringList &files) {
    // A second call during an import is dropped, files and all; addNow() opens the way again.
    if (std::exchange(isImporting_, true)) return;
    emit changed();
    async::detach(this, addNow(files),
                  [this](const Problem &) { notices_.problem(locale_.text("screensaver_unreadable")); });
}

QCoro::Task<> ScreensaverModel::addNow(QStringList files) {
    const QPointer<ScreensaverModel> self = this;
    // A reference of its own, because carousel_ can't be reached through a model that is gone. The
    // remaining files are still added then, just without a notice.
    ScreensaverService &carousel = carousel_; // the page may close meanwhile
    int saved = 0, failed = 0;
    for (const QString &file : files) {
        try {
            auto adding = carousel.add(file, QFileInfo(file).fileName());
            co_await adding;
            ++saved;
        } catch (const std::exception &error) {
            // One bad file doesn't stop the others: of five with one unreadable, four are saved
            // and the notice gives both numbers.
            qWarning().noquote() << "[ScreensaverService] addImage 写盘失败:" << error.what();
            ++failed;
        }
    }
    if (!self) co_return;
    isImporting_ = false;
    emit changed();
    if (failed > 0)
        notices_.info(locale_.text("screensaver_some_added", {{"count", saved}, {"failed", failed}}));
    else
        notices_.success(locale_.text("screensaver_added", {{"count", saved}}));
}

void ScreensaverModel::remove(const QString &id) {
    async::detach(this, carousel_.remove(id), [this](const Problem &problem) { notices_.problem(problem.text()); });
}

void ScreensaverModel::apply(const QString &theme) {
    // An id that isn't in the table does nothing. The coroutine gets a copy of the theme, since
    // this list ends with the loop.
    for (const WelcomeTheme &known : themes())
        if (known.id == theme)
            async::detach(this, applyNow(known),
                          [this](const Problem &) { notices_.problem(locale_.text("screensaver_theme_failed")); });
}

QCoro::Task<> ScreensaverModel::applyNow(WelcomeTheme theme) {
    const QPointer<ScreensaverModel> self = this;
    auto applying = carousel_.applyTheme(theme.id, theme.background(), "内置欢迎主题 · " + theme.title);
    co_await applying;
    if (!self) co_return;
    const QString name = locale_.text("screensaver_theme_" + theme.id);
    notices_.success(locale_.text("screensaver_theme_applied", {{"name", name}}));
}
