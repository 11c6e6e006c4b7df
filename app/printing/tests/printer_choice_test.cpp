/*
 * Checks to which printer and in which print mode a photo goes, both for new prints and for more
 * copies of recorded ones. The fixture joins real stores and a real printer service to a driver
 * that lists whatever printers the test names, and no print is ordered. A test saves profiles
 * first, then plugs printers in, then compares the chosen route with a short text such as "DS620
 * 2x6x2". A refusal arrives as an exception and is turned into its text, so routes and refusals
 * can stand in the same table.
 */
#include "printing/printer_choice.h"

#include "base/wait.h"

#include <QBuffer>
#include <QImage>
#include <QTemporaryDir>
#include <QThread>
#include <gtest/gtest.h>

namespace {

// Lists the printers that the test names.
struct NamedPrinters : PrintDriver {
    // Tests write this directly. The PrinterList goes on with what it listed before until it is
    // refreshed, which is why plug() waits for the two to agree.
    QList<PrinterInfo> printers;

    QString id() const override { return "named"; }
    bool laysOutItself() const override { return true; }
    // Hands out a copy, so a list that somebody got earlier doesn't change when the test edits the
    // member.
    QCoro::Task<QList<PrinterInfo>> listPrinters() override { co_return QList<PrinterInfo>(printers); }
    // This and the methods below answer at once with empty values. The tests here ask for a choice
    // of printers and order nothing, so the answers only have to exist.
    QCoro::Task<QString> submit(PrintOrder) override { co_return QString(); }
    QCoro::Task<DriverJobState> jobState(QString, QString) override { co_return DriverJobState(); }
    QCoro::Task<DriverJobState> stateOfOrder(QString, QString) override { co_return DriverJobState(); }
    QCoro::Task<> cancel(QString, QString) override { co_return; }
};

// The members are built from top to bottom and each takes what it needs from those above: the
// stores live in the folder, the service refers to the history and the printers. Keep the order
// when adding one.
struct PrinterChoice : testing::Test {
    QTemporaryDir folder;
    PreferencesStore preferences{folder.filePath("preferences")};
    PrinterProfileService profiles{preferences};
    // The PrinterList owns and deletes it, through the unique_ptr made below. This pointer is kept
    // for changing the list of printers, and it must stand above the list, whose initializer reads
    // it.
    NamedPrinters *driver = new NamedPrinters;
    // A lambda fills the vector because a braced list would have to copy its unique_ptrs, which
    // can't be copied.
    PrinterList printers{[this] {
        std::vector<std::unique_ptr<PrintDriver>> drivers;
        drivers.emplace_back(driver);
        return drivers;
    }()};
    PrintHistoryStore history{folder.filePath("history")};
    PrinterService service{history, printers, {}};

    // Makes these the connected printers and returns when the PrinterList knows exactly them, so
    // the next question is answered from the new list and not from an earlier one.
    void plug(const QList<PrinterInfo> &plugged) {
        driver->printers = plugged;
        while (printers.printers() != plugged)
            async::wait(printers.refresh(std::chrono::milliseconds(0)));
    }
    // "PRINTER MODE" for each, or the refusal.
    QString answer(const std::optional<Template> &design, IfGone ifGone, IfUnbound ifUnbound) {
        try {
            QStringList route;
            // Drops the driver's part of the id: "named:DS620" with the mode "standard" reads
            // "DS620 standard". Several profiles are joined by commas in the order given, and no
            // profile at all gives an empty text.
            for (const PrinterProfile &profile : async::wait(printersFor(profiles, service, design, ifGone, ifUnbound)))
                route << profile.printerId.section(':', 1) + " " + profile.printMode;
            return route.join(", ");
        } catch (const Problem &problem) {
            return problem.text();
        }
    }
};

// The id begins with the driver's own id, "named", as the profiles in these tests write it too.
// Unless told otherwise it is an inkjet that is ready.
PrinterInfo printer(const char *id, PrinterType type = PrinterType::Inkjet,
                    PrinterStatus status = PrinterStatus::Ready) {
    return {.id = QString("named:") + id, .name = id, .type = type, .status = status};
}

// The pixels are left unset, since only width and height matter to the tests.
QByteArray pictureOf(int width, int height) {
    QBuffer jpeg;
    QImage(width, height, QImage::Format_RGB32).save(&jpeg, "JPEG");
    return jpeg.data();
}

} // namespace

// Each kind of template, with each kind of binding, for everybody who asks.
TEST_F(PrinterChoice, PrintsATemplateAsItIsBoundOrSaysWhyNot) {
    // The id of each of the three profiles is its mode, so the table below can bind a template by
    // naming a mode.
    async::wait(profiles.mutate([](QList<PrinterProfile> &list) {
        for (const char *mode : {"standard", "ds620_panorama_2", "ds620_panorama_3"})
            list << PrinterProfile{.id = mode, .printerId = "named:DS620", .printMode = mode};
        list << PrinterProfile{.id = "no printer", .printerId = "virtual"}; // as each booth begins with
    }));
    // The connected printer is not the one that the profiles name. A route to DS620 therefore
    // shows that the binding was followed, even though that printer isn't listed, and a route to
    // "any" shows that a free choice was made.
    plug({printer("any")});
    const QString lost = "模板绑定的打印配置 gone 不存在或未连接实体打印机，请重新绑定",
                  notBound = "全景尺寸必须绑定 DS620 专用全景打印模式", otherLength = "全景模式与成品尺寸不一致";
    const auto design = [](PaperSize paper, bool twoStrips) {
        Template design;
        design.id = "t";
        design.paperSizeEnum = paper;
        design.duplexStrip = twoStrips;
        return design;
    };
    const struct {
        const char *what;
        Template design;
        QString own, other; // a profile for it, and one for other paper
        QString sound, any; // how it prints there, and without a binding; empty: not at all
        QString misfit;     // what is said of the other one
    } templates[] = {
        {"plain", design(PaperSize::Size4R, false), "standard", "ds620_panorama_2", "DS620 standard", "any standard",
         otherLength},
        {"strips", design(PaperSize::Size2x6, true), "standard", "ds620_panorama_2", "DS620 2x6x2", "any 2x6x2",
         otherLength},
        {"panorama", design(PaperSize::Size6x14, false), "ds620_panorama_2", "ds620_panorama_3",
         "DS620 ds620_panorama_2", "", otherLength},
        {"panorama with a leftover flag", design(PaperSize::Size6x20, true), "ds620_panorama_3", "standard",
         "DS620 ds620_panorama_3", "", notBound},
    };
    // The askers differ in two things: whether a missing or misfitting binding refuses the print
    // or is passed over, and what happens when no binding is left.
    const struct {
        const char *who;
        IfGone ifGone;
        IfUnbound ifUnbound;
    } askers[] = {
        {"guest", IfGone::Refuse, IfUnbound::TakeAny},
        {"gallery, code for the tables", IfGone::Refuse, IfUnbound::AskSomebody},
        {"photographer", IfGone::Skip, IfUnbound::Wait},
        {"template's test", IfGone::Skip, IfUnbound::AskSomebody},
    };
    // Taken by value, because bound() writes ids into the design. The table's own designs keep no
    // binding, and the first of them is used again below.
    for (auto [what, design, own, other, sound, any, misfit] : templates)
        for (const auto &[who, ifGone, ifUnbound] : askers) {
            SCOPED_TRACE(std::string(what) + " for " + who);
            // A panorama has no free choice, so it is refused for each asker. Other templates give
            // an empty route to who would ask somebody, and a free printer to the rest: "plain" is
            // "any standard" for the photographer and empty for the template's test.
            const QString unbound = any.isEmpty() ? notBound : ifUnbound == IfUnbound::AskSomebody ? "" : any;
            const auto bound = [&](const QStringList &ids) {
                design.printerProfileIds = ids;
                return answer(design, ifGone, ifUnbound);
            };
            const bool refuses = ifGone == IfGone::Refuse;
            EXPECT_EQ(bound({own}), sound);
            // One missing profile refuses the whole print for a guest, although the other one
            // would do. Who skips prints with the one that is left.
            EXPECT_EQ(bound({"gone", own}), refuses ? lost : sound);
            EXPECT_EQ(bound({"gone"}), refuses ? lost : unbound);
            // A profile for other paper is treated like a missing one, except for the words: a
            // panorama of 6x14 bound to "ds620_panorama_3" is told that the lengths differ, one
            // bound to "standard" that it needs a panorama mode.
            EXPECT_EQ(bound({other}), refuses ? misfit : unbound);
            EXPECT_EQ(bound({}), unbound);
            // A profile without a real printer counts as no binding and not as a lost one, so it
            // refuses nothing by itself and doesn't disturb the sound profile beside it.
            EXPECT_EQ(bound({"no printer"}), unbound);
            EXPECT_EQ(bound({"no printer", own}), sound);
        }
    plug({});
    // With no printer connected, who may wait gets a placeholder named "auto", and who takes any
    // printer is refused. The second question has no template at all.
    EXPECT_EQ(answer(templates[0].design, IfGone::Skip, IfUnbound::Wait), "auto standard");
    EXPECT_EQ(answer({}, IfGone::Refuse, IfUnbound::TakeAny), "未检测到可用打印机，请先连接打印机");
}

TEST_F(PrinterChoice, SendsNoGuestsPhotoToAnOfficePrinter) {
    using enum PrinterType;
    using enum PrinterStatus;
    // Printers are plugged in the order written, and the question comes without a template. The
    // last case matters most: a dye-sublimation printer without paper is preferred to a laser
    // printer that is ready.
    const struct {
        const char *what;
        QList<PrinterInfo> printers;
        QString chosen;
    } cases[] = {
        {"the first one, even if it has no paper", {printer("a", DyeSublimation, PaperOut)}, "a standard"},
        {"one of its kind", {printer("a", Inkjet, Offline), printer("b")}, "b standard"},
        {"a photo printer", {printer("a", Inkjet, Offline), printer("b", DyeSublimation, Printing)}, "b standard"},
        {"no office printer", {printer("a", DyeSublimation, PaperOut), printer("b", Laser)}, "a standard"},
    };
    for (const auto &[what, plugged, chosen] : cases) {
        plug(plugged);
        EXPECT_EQ(answer({}, IfGone::Refuse, IfUnbound::TakeAny), chosen) << what;
    }
    plug({printer("a"), printer("b")});
    // Both printers are alike and ready, so the first would be taken. The hold alone moves the
    // choice to the second, and it is lifted again because the next question expects the first.
    service.hold("named:a", "half a panorama lies in it");
    EXPECT_EQ(answer({}, IfGone::Refuse, IfUnbound::TakeAny), "b standard");
    service.resume("named:a");
    // Old profiles name their template. One without a printer lends its settings.
    async::wait(profiles.mutate([](QList<PrinterProfile> &list) {
        list << PrinterProfile{.id = "p", .printerId = "virtual", .copies = 2, .templateId = "t"};
    }));
    Template design;
    design.id = "t";
    const auto chosen = async::wait(printersFor(profiles, service, design, IfGone::Refuse, IfUnbound::TakeAny));
    // The template lists no profile, yet the one that names it is found. Its id and its two copies
    // are kept while its "virtual" printer is replaced by the connected one.
    EXPECT_EQ(chosen.first().id + chosen.first().printerId, "pnamed:a");
    EXPECT_EQ(chosen.first().copies, 2);
}

TEST_F(PrinterChoice, KeepsTwoPrintersOfOneModelApart) {
    // One name is the beginning of the other, so a loose comparison would give the second printer
    // the profile of the first.
    const QList<PrinterInfo> alike{printer("DNP_DS620"), printer("DNP_DS620_2")};
    const QList<PrinterProfile> saved{{.id = "first", .printerId = alike[0].id}};
    EXPECT_EQ(profileFor(alike[0], alike, saved).id, "first");
    EXPECT_EQ(profileFor(alike[1], alike, saved).printerId, alike[1].id);
}

// More copies of what the history holds.
TEST_F(PrinterChoice, GivesAReprintItsOwnPrinter) {
    TemplateService templates(preferences, folder.filePath("templates"));
    // The profile "long" belongs to a printer that is never plugged in here. Routes to DS620 below
    // come from the binding or the record, not from the list of printers.
    async::wait(profiles.mutate([](QList<PrinterProfile> &list) {
        for (const char *name : {"a", "b"})
            list << PrinterProfile{.id = name, .printerId = QString("named:") + name};
        list << PrinterProfile{.id = "long", .printerId = "named:DS620", .printMode = "ds620_panorama_2"};
    }));
    async::wait(templates.ensureLoaded());
    Template pair, strips, panorama, lost, unbound;
    // Id and name are the same, so a record can refer to the template by either.
    const auto add = [&](Template &design, const char *name, PaperSize paper, const QStringList &bound) {
        design.id = design.name = name;
        design.paperSizeEnum = paper;
        design.printerProfileIds = bound;
        async::wait(templates.change([&](TemplateLibrary &library) { library.keep(design); }));
    };
    add(pair, "pair", PaperSize::Size4R, {"a", "b"});
    strips.duplexStrip = true;
    add(strips, "strips", PaperSize::Size2x6, {"b"});
    add(panorama, "panorama", PaperSize::Size6x14, {"long"});
    add(lost, "lost", PaperSize::Size6x14, {"gone"});
    add(unbound, "unbound", PaperSize::Size4R, {});
    plug({printer("a"), printer("b")});

    // The lambda below reads this variable by reference, so assigning another picture changes what
    // the following reprints are decided by. The shapes are 3:2 here, 1:3 for the strip and 7:3
    // for the panorama.
    QByteArray picture = pictureOf(600, 400);
    const auto reprint = [&](const PrintJob &record, int copies) -> QString {
        try {
            QStringList route;
            const auto ref = std::make_shared<const PrintJob>(record);
            for (const PrinterProfile &profile :
                 async::wait(printersForReprint(profiles, service, templates, ref, copies, picture)))
                route << profile.printerId.section(':', 1) + " " + profile.printMode;
            return route.join(", ");
        } catch (const Problem &problem) {
            return problem.text();
        }
    };
    // A finished record with a copy of the profile it was printed with, as far as that profile
    // still exists.
    const auto printed = [&](const char *name, const char *profileId) {
        PrintJob job{.id = "1", .templateName = name, .status = PrintJobStatus::Done, .profileId = profileId};
        if (const auto profile = profiles.byId(profileId))
            job.submittedProfile = std::make_shared<PrinterProfile>(*profile);
        return job;
    };
    // One copy goes back to the printer that had it. Four are spread over both printers of the
    // template, unless the record's profile is no longer among those bound.
    EXPECT_EQ(reprint(printed("pair", "b"), 1), "b standard");
    EXPECT_EQ(reprint(printed("pair", "b"), 4), "a standard, b standard");
    EXPECT_EQ(reprint(printed("strips", "a"), 4), "a standard"); // it was bound otherwise then

    const QByteArray photo = picture, ofStrip = pictureOf(200, 600), ofPanorama = pictureOf(700, 300);
    // Nothing was sent for this record and it holds no profile, so the template's present binding
    // decides.
    PrintJob received{.id = "1", .templateName = "strips", .status = PrintJobStatus::Unprinted};
    picture = ofStrip;
    EXPECT_EQ(reprint(received, 1), "b 2x6x2");
    picture = ofPanorama;
    received.templateName = "panorama";
    EXPECT_EQ(reprint(received, 1), "DS620 ds620_panorama_2");
    received.templateName = "lost";
    EXPECT_EQ(reprint(received, 1), "全景尺寸必须绑定 DS620 专用全景打印模式");
    picture = ofStrip;
    // The name still says "lost". The id is asked first and finds the strips.
    received.templateId = "strips";
    EXPECT_EQ(reprint(received, 1), "b 2x6x2");
    picture = photo;

    // No printer has had it: it prints as its template does by now.
    const auto refused = [&](const char *name, const QString &printerId) {
        PrintJob job{.id = "1", .templateName = name, .status = PrintJobStatus::Error};
        job.submittedProfile = std::make_shared<PrinterProfile>(PrinterProfile{.printerId = printerId});
        return job;
    };
    EXPECT_EQ(reprint(refused("pair", "named:dead"), 1), "a standard, b standard");
    EXPECT_EQ(reprint(refused("unbound", "named:dead"), 1), "a standard");
    EXPECT_EQ(reprint(refused("unbound", "named:b"), 1), "b standard"); // somebody has picked it
    driver->printers.last().status = PrinterStatus::PaperOut;           // as the print before this one has shown
    QThread::msleep(2);                                                 // or the list isn't older than that
    EXPECT_EQ(reprint(refused("unbound", "named:b"), 1), "a standard");
    plug({printer("a"), printer("b")});
    // A print that may have used paper stays with its printer although that one is gone, and so
    // does a test page. The two answers are joined without a separator.
    PrintJob jammed = refused("pair", "named:dead"), test = refused("", "named:dead");
    jammed.paperAttempted = true;
    test.sessionRef = testPageRef;
    EXPECT_EQ(reprint(jammed, 1) + reprint(test, 1), "dead standarddead standard");

    // Strips print as strips, also if their template has gone. Another one may have its name.
    PrintJob strip = refused("deleted", "named:b"), large = refused("strips", "named:b");
    strip.submittedProfile = std::make_shared<PrinterProfile>(adaptedTo(*strip.submittedProfile, strips));
    strip.templateId = large.templateId = "deleted";
    EXPECT_EQ(reprint(strip, 1) + ", " + reprint(large, 1), "b 2x6x2, b standard");

    // Its template had other paper when it was made.
    strip.templateId = "pair";
    large.templateId = "strips";
    // The template now stands for strips, then for a panorama, but the picture is 3:2 and the
    // record's profile is a plain one. The sheet stays as it was ordered.
    EXPECT_EQ(reprint(large, 1), "b standard");
    large.templateId = "panorama";
    EXPECT_EQ(reprint(large, 1), "b standard");
    picture = ofStrip;
    EXPECT_EQ(reprint(strip, 1), "b 2x6x2");
    picture = photo;

    // Without its template the picture tells how long it is.
    const QString notBound = "全景尺寸必须绑定 DS620 专用全景打印模式", otherLength = "全景模式与成品尺寸不一致";
    PrintJob orphan{.id = "1", .templateName = "deleted", .status = PrintJobStatus::Unprinted};
    // The profile prints a panorama and the picture is 3:2, so the lengths don't agree. With the
    // 7:3 picture the same record is accepted below, while the orphan has no panorama profile to
    // print it with.
    EXPECT_EQ(reprint(printed("deleted", "long"), 1), otherLength);
    picture = ofPanorama;
    EXPECT_EQ(reprint(orphan, 1), notBound);
    EXPECT_EQ(reprint(printed("deleted", "long"), 1), "DS620 ds620_panorama_2");
    picture = ofStrip;
    EXPECT_EQ(reprint(orphan, 1), "a standard");

    // Records of old releases keep no profile.
    PrintJob old{.id = "1", .printerName = "named:a", .templateName = "gone", .profileId = "b"};
    EXPECT_EQ(reprint(old, 1), "b standard");
    old.profileId = "gone";
    EXPECT_EQ(reprint(old, 1), "a standard");
    old.printerName.clear();
    EXPECT_EQ(reprint(old, 1), "该打印记录缺少打印机信息，无法补打");
    plug({});
    picture = photo;
    // A bound template gives its route even with no printer connected. Without a template there is
    // nothing to go by, and the order is refused.
    received.templateName = received.templateId = "pair";
    EXPECT_EQ(reprint(received, 1), "a standard, b standard");
    received.templateName = received.templateId = "";
    EXPECT_EQ(reprint(received, 1), "照片已接收并记录为 0 张；请先连接打印机或设置默认打印机，再加印");
}
