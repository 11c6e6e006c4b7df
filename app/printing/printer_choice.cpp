/*
 * Chooses the printers for a new order or a repeated print and returns their profiles. printersFor
 * tries the template's bindings, then the profile kept under the template's id, then any photo
 * printer. printersForReprint finds the record's template and lets printersAgain decide between
 * the printer it had and a new choice by printersFor, partly through printersForFirst. Panorama
 * lengths and strip modes are settled on the way, and a mismatch throws a Problem. The services
 * are held by reference across each co_await, so they must outlive the tasks.
 */
#include "printing/printer_choice.h"

#include "pictures/photo_codec.h"
#include "printing/inside/strip_sheet.h"

using namespace std::chrono_literals;

namespace {

// Takes the place of a printer when none is found and the caller agreed to wait; printersAgain
// compares with it to notice that case.
const QString anyPrinter = "pending:auto"; // see PrintSubmission::start

QString panoramaOf(const std::optional<Template> &design) {
    return design ? panoramaPaperOf(canvasInches(*design)) : QString();
}

// Throws if a print of this panorama paper (empty: of any other) can't print with the profile.
void checkLength(const PrinterProfile &profile, const QString &panoramaPaper) {
    // Null for an ordinary print mode, but also for a panorama mode that isn't known; the second
    // test refuses the latter.
    const PanoramaMode *mode = panoramaMode(profile.printMode);
    if (!mode && !panoramaPaper.isEmpty()) throw Problem("全景尺寸必须绑定 DS620 专用全景打印模式");
    if (isPanoramaMode(profile.printMode) && (!mode || mode->paperSize != panoramaPaper))
        throw Problem("全景模式与成品尺寸不一致");
}

bool isReady(const PrinterService &service, const PrinterInfo &printer) {
    return printer.canPrint() && service.holdOf(printer.id) == Obstacle::None;
}

// What is known of the printers gets no older than this, unless they don't answer.
QCoro::Task<> lookForPrinters(PrinterService &service, std::chrono::milliseconds oldest) {
    try {
        auto looking = async::withTimeout(service.printers().refresh(oldest), 5s);
        co_await looking;
    } catch (const async::TimedOut &) {
        // Not fatal: the caller goes on with the printers known so far. Other errors pass through.
        qWarning("[PrinterService] 打印机没有及时答复");
    }
}

QCoro::Task<PrinterProfile> anyPhotoPrinter(PrinterService &service, PrinterProfile settings, IfUnbound ifUnbound) {
    auto looking = lookForPrinters(service, 8s);
    co_await looking;
    const QList<PrinterInfo> candidates = photoPrinters(service.printers().printers());
    const auto ready = std::find_if(candidates.begin(), candidates.end(),
                                    [&](const PrinterInfo &printer) { return isReady(service, printer); });
    if (candidates.isEmpty() && ifUnbound != IfUnbound::Wait) throw Problem("未检测到可用打印机，请先连接打印机");
    // If A isn't ready and B is, B is taken; if neither is, A, the first. The placeholder is left
    // only for Wait, as the other cases have thrown above.
    settings.printerId = candidates.isEmpty()        ? anyPrinter
                         : ready == candidates.end() ? candidates.first().id
                                                     : ready->id;
    settings.printerName = settings.printerId;
    co_return settings;
}

// The template of a record. Older ones know its name only, which another one may have, too.
std::optional<Template> templateOf(const TemplateService &templates, const PrintJob &record) {
    if (const Template *design = templates.findTemplate(record.templateId)) return *design;
    if (!record.templateId.isEmpty()) return {}; // that one is gone
    QList<Template> designs;
    for (const Template &design : templates.templates())
        if (design.name == record.templateName) designs << design;
    // Only a shared name needs the profile to decide: a single match counts even if its binding
    // has changed since. If several still fit, or none, no template is returned.
    if (designs.size() > 1)
        designs.removeIf(
            [&](const Template &design) { return !effectivePrinterProfileIds(design).contains(record.profileId); });
    return designs.size() == 1 ? std::optional(designs.first()) : std::nullopt;
}

} // namespace

QList<PrinterInfo> photoPrinters(const QList<PrinterInfo> &printers) {
    QList<PrinterInfo> found;
    for (const PrinterInfo &printer : printers) {
        // The first real printer sets the type, so the order of the list matters: later ones of
        // another type are left out unless they are dye sublimation printers.
        const bool isOffice = !found.isEmpty() && printer.type != found.first().type;
        if (!printer.isVirtual() && (!isOffice || printer.type == PrinterType::DyeSublimation)) found << printer;
    }
    return found;
}

PrinterProfile plainProfile(const PrinterInfo &printer) {
    PrinterProfile profile;
    profile.displayName = profile.printerName = printer.name;
    profile.printerId = printer.id;
    profile.scalePercent = 100;
    return profile;
}

PrinterProfile profileFor(const PrinterInfo &printer, const QList<PrinterInfo> &printers,
                          const QList<PrinterProfile> &profiles) {
    for (const PrinterProfile &profile : profiles) {
        // The profile's id is first resolved to a printer of the list, then the two are compared
        // by the list's ids. Panorama profiles are passed over, as checkLength refuses them for
        // ordinary paper.
        const PrinterInfo *const own = findPrinter(profile.printerId, printers);
        if (own && own->id == printer.id && !isPanoramaMode(profile.printMode)) return profile;
    }
    return plainProfile(printer);
}

void checkLength(const PrinterProfile &profile, const QByteArray &picture) {
    checkLength(profile, panoramaShapedLike(photoSize(picture)));
}

PrinterProfile adaptedTo(PrinterProfile profile, const std::optional<Template> &design) {
    return adaptedToStrips(profile, design && design->duplexStrip && panoramaOf(design).isEmpty());
}

PrinterProfile adaptedTo(PrinterProfile profile, const PrintJob &earlier) {
    // Without a template, the mode of the earlier print shows whether it was a strip.
    return adaptedToStrips(profile, earlier.submittedProfile && earlier.submittedProfile->printMode == stripMode);
}

bool hasShapeOf(const QByteArray &picture, const Template &design) {
    constexpr double rounding = 0.01;
    const auto lengthOf = [](const QSizeF &size) { // whichever way it lies
        return std::max(size.width(), size.height()) / std::min(size.width(), size.height());
    };
    // A canvas of 6 x 4 inches gives 1.5 and allows less than 0.015 of difference: 1844 x 1240
    // pixels (1.487) fit, 1800 x 1350 (1.333) don't.
    const double wanted = lengthOf(canvasInches(design));
    return std::abs(lengthOf(photoSize(picture)) - wanted) < wanted * rounding;
}

QCoro::Task<QList<PrinterProfile>> printersFor(PrinterProfileService &profiles, PrinterService &service,
                                               std::optional<Template> design, IfGone ifGone, IfUnbound ifUnbound) {
    co_await profiles.load();
    PrinterProfile settings;
    settings.displayName = "默认打印机";
    settings.scalePercent = 100;
    QStringList ids = design ? profiles.boundIds(*design) : QStringList();
    // The profile found by the template's id counts only if nothing is bound. With a real printer
    // it goes through the loop like a bound one; without, its settings are used for the printer
    // chosen below.
    if (const auto old = design ? profiles.byTemplateId(design->id) : std::nullopt; old && ids.isEmpty()) {
        if (old->hasRealPrinter())
            ids << old->id;
        else
            settings = *old;
    }
    const QString panoramaPaper = panoramaOf(design);
    QList<PrinterProfile> route;
    for (const QString &id : ids) {
        try {
            const auto profile = profiles.byId(id);
            if (!profile) throw Problem("模板绑定的打印配置 " + id + " 不存在或未连接实体打印机，请重新绑定");
            checkLength(*profile, panoramaPaper);
            route << adaptedTo(*profile, design);
        } catch (const Problem &problem) {
            // With Skip, one bad binding doesn't stop the rest: of P1, which is gone, and P2, the
            // route is P2. There are no ids without a design, so it is set here.
            if (ifGone == IfGone::Refuse) throw;
            qWarning().noquote() << "[PrinterService] 模板「" + design->name + "」跳过打印配置:" << problem.text();
        }
    }
    // Outside the try, so a panorama without a profile of its length is refused even where
    // bindings are skipped.
    if (route.isEmpty()) checkLength(settings, panoramaPaper);
    // With AskSomebody an empty route tells the caller that no binding can be used; otherwise
    // exactly one printer is added.
    if (route.isEmpty() && ifUnbound != IfUnbound::AskSomebody) {
        auto choosing = anyPhotoPrinter(service, settings, ifUnbound);
        const PrinterProfile chosen = co_await choosing;
        route << adaptedTo(chosen, design);
    }
    co_return route;
}

// A print that no printer has had, as if it were ordered now. Without a binding it keeps the printer that was chosen
// for it, unless that one can't print.
static QCoro::Task<QList<PrinterProfile>> printersForFirst(PrinterProfileService &profiles, PrinterService &service,
                                                           std::optional<Template> design, PrintJobRef record) {
    auto choosing = printersFor(profiles, service, design, IfGone::Skip, IfUnbound::AskSomebody);
    const QList<PrinterProfile> bound = co_await choosing;
    if (!bound.isEmpty()) co_return bound;
    // value_or evaluates its argument even if there is a saved profile, so the record needs a
    // submitted one; printersAgain has dealt with the others before.
    const PrinterProfile own = profiles.byId(record->profileId).value_or(*record->submittedProfile);
    auto looking = lookForPrinters(service, 0ms); // the print before this one may have shown that it has no paper
    co_await looking;
    const PrinterInfo *const printer = own.hasRealPrinter() ? service.printers().find(own.printerId) : nullptr;
    const bool isReadyNow = printer && isReady(service, *printer);
    // A panorama keeps its printer even if that isn't ready: the choice below doesn't take over
    // its print mode.
    if (isReadyNow || isPanoramaMode(own.printMode)) co_return QList{adaptedTo(own, design)};
    auto taking = printersFor(profiles, service, design, IfGone::Skip, IfUnbound::TakeAny);
    co_return co_await taking;
}

static QCoro::Task<QList<PrinterProfile>> printersAgain(PrinterProfileService &profiles, PrinterService &service,
                                                        std::optional<Template> design, PrintJobRef record,
                                                        int copies) {
    if (!record->submittedProfile && record->status == PrintJobStatus::Unprinted) { // received, and never ordered
        auto choosing = printersFor(profiles, service, design, IfGone::Skip, IfUnbound::Wait);
        const QList<PrinterProfile> route = co_await choosing;
        if (route.first().printerId == anyPrinter)
            throw Problem("照片已接收并记录为 0 张；请先连接打印机或设置默认打印机，再加印");
        co_return route;
    }
    if (!record->submittedProfile) {
        const QString printer = record->printerId.isEmpty() ? record->printerName : record->printerId;
        const auto saved = profiles.byId(record->profileId);
        if (!saved && printer.isEmpty()) throw Problem("该打印记录缺少打印机信息，无法补打");
        // Without a saved profile, the record's printer id, or else its name, serves as both id
        // and name.
        const PrinterProfile own = saved.value_or(plainProfile({.id = printer, .name = printer}));
        checkLength(own, panoramaOf(design));
        co_return QList{adaptedTo(own, design)};
    }
    const QList own{*record->submittedProfile}; // also if its printer is not ready now
    const bool isTest = originOf(record->sessionRef) == PrintOrigin::TestPage;
    // No paper was tried, so another printer may take it without printing the sheet twice.
    const bool isFirst = record->isOver() && record->status != PrintJobStatus::Done && !record->paperAttempted;
    // Several copies may be shared among the template's printers, but only if the record's profile
    // is still one of its bindings.
    const bool mayBeShared = copies > 1 && design && effectivePrinterProfileIds(*design).contains(record->profileId);
    if (!record->documentAsset.isEmpty() || isTest || !(isFirst || mayBeShared)) co_return own;
    try {
        auto choosing = isFirst ? printersForFirst(profiles, service, design, record)
                                : printersFor(profiles, service, design, IfGone::Skip, IfUnbound::AskSomebody);
        const QList<PrinterProfile> route = co_await choosing;
        QSet<QString> keys;
        // Counts printers, not profiles: two profiles on one printer give no second place to
        // print, so the profile it had is kept.
        for (const PrinterProfile &profile : route)
            keys << printerKey(profile.printerId);
        if (keys.size() > 1 || isFirst) co_return route;
    } catch (const Problem &) { // its own printer is enough
    }
    co_return own;
}

QCoro::Task<QList<PrinterProfile>> printersForReprint(PrinterProfileService &profiles, PrinterService &service,
                                                      TemplateService &templates, PrintJobRef record, int copies,
                                                      QByteArray picture) {
    // The lookups further down return at once, so what they search must have been loaded before.
    co_await profiles.load();
    co_await templates.ensureLoaded();
    std::optional<Template> design = templateOf(templates, *record);
    // If the picture doesn't have the template's shape, the record and the picture decide instead.
    if (design && !hasShapeOf(picture, *design)) design.reset();
    auto choosing = printersAgain(profiles, service, design, record, copies);
    QList<PrinterProfile> route = co_await choosing;
    if (design) co_return std::move(route);
    // It may be cropped as long as a panorama.
    const bool isPlainPhoto = record->templateId.isEmpty() && record->templateName.isEmpty();
    // A plain photo as long as a panorama passes with an ordinary mode; the same picture from a
    // template that is gone throws, as it then needs the panorama mode of its length.
    for (PrinterProfile &profile : route) {
        profile = adaptedTo(profile, *record);
        if (!isPlainPhoto || isPanoramaMode(profile.printMode)) checkLength(profile, picture);
    }
    co_return std::move(route);
}
