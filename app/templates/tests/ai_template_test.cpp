/*
 * Follows an AI template from the request to the finished design: the checks before sending, the
 * steps of the job, the server's answer, the fitting of pictures and the openings cut into the
 * painted one. Tables of cases hold the exact message expected, where an empty one means that
 * nothing is thrown. The job test and the last test instead lead the same objects through several
 * stages, so the order of their lines matters.
 */
#include "templates/ai_template.h"

#include "base/problem.h"
#include "pictures/jpeg_codec.h"
#include "templates/ai_job_client.h"
#include "templates/png_file.h"

#include <QPainter>
#include <gtest/gtest.h>
#include <random>

using State = AiTemplateJob::State;
using Step = AiTemplateJob::Step;

namespace {

// Valid as it stands, so each case fails by its own change alone. Regions are x, y, width and
// height as parts of the canvas. Names and date are left empty although their regions are set.
AiTemplateRequest wish() {
    return {.name = "森系婚礼",
            .description = "清新自然",
            .photos = {{0.1, 0.1, 0.8, 0.35}, {0.1, 0.5, 0.8, 0.3}},
            .namesRegion = {0.1, 0.83, 0.8, 0.07},
            .dateRegion = {0.1, 0.92, 0.8, 0.04}};
}

// Only a Problem is turned into text; any other exception passes through to the test.
QString problemOf(const std::function<void()> &work) {
    try {
        work();
    } catch (const Problem &problem) {
        return problem.text();
    }
    return {};
}

QImage plain(int width, int height, QColor colour = "#7A4B8C") {
    QImage picture(width, height, QImage::Format_ARGB32);
    picture.fill(colour);
    return picture;
}

} // namespace

TEST(AiTemplateRequest, IsCheckedBeforeItCostsAnything) {
    const QString photos = "请在画布内标注 1–8 个照片区域，宽高至少 2%", name = "模板名称须填写 1–80 字";
    // Limits are tried from both sides: 80 and 81 letters, 8 and 9 photos. A right edge of
    // 1.0000005 passes as rounding and 1.00001 does not. The names' region moved to 0.5 reaches
    // 1.3 with its width of 0.8, which matters only when there are names to put there.
    struct {
        std::function<void(AiTemplateRequest &)> change;
        QString problem;
    } const cases[] = {
        {[](auto &) {}, ""},
        {[](auto &r) { r.name = QString(80, 'a'); }, ""},
        {[](auto &r) { r.name = QString(81, 'a'); }, name},
        {[](auto &r) { r.name = "  "; }, name},
        {[](auto &r) { r.description = QString(2001, 'a'); }, "效果描述须填写 1–2000 字"},
        {[](auto &r) { r.names = QString(201, 'a'); }, "姓名最多 200 字，日期最多 80 字"},
        {[](auto &r) { r.photos.clear(); }, photos},
        {[](auto &r) { r.photos.fill(r.photos[0], 8); }, ""},
        {[](auto &r) { r.photos.fill(r.photos[0], 9); }, photos},
        {[](auto &r) { r.photos[0].setWidth(0.019); }, photos},
        {[](auto &r) { r.photos[0].setRight(1.00001); }, photos},
        {[](auto &r) { r.photos[0].setRight(1.0000005); }, ""},
        {[](auto &r) { r.namesRegion.moveLeft(0.5); }, ""}, // without names
        {[](auto &r) { r.names = "小雨", r.namesRegion.moveLeft(0.5); }, "文字区域必须位于画布内"},
        {[](auto &r) { r.paper = PaperSize::SizeCustom; }, "AI 工作台暂不支持自定义纸张"},
    };
    for (const auto &c : cases) {
        AiTemplateRequest request = wish();
        c.change(request);
        EXPECT_EQ(problemOf([&] { requestBody(request, "id"); }), c.problem);
    }
    AiTemplateRequest request = wish();
    request.date = "2027-05-01";
    request.orientation = CanvasOrientation::Landscape;
    const QJsonObject body = requestBody(request, "id");
    EXPECT_EQ(body["width"], 1800);
    EXPECT_EQ(body["height"], 1200);
    // Only the date has text, so the names' region is left out and the first entry is the date's,
    // known by its y of 0.92.
    EXPECT_EQ(body["textRegions"].toArray().size(), 1);
    EXPECT_EQ(body["textRegions"][0]["y"], 0.92);
}

TEST(AiTemplateJob, GoesOnWithTheSameJobWhileItsOutcomeIsUnknown) {
    AiTemplateJob job;
    EXPECT_EQ(job.start("one", wish(), "jpeg"), Step::Submit);
    EXPECT_EQ(job.lost(), Step::Rest);
    EXPECT_EQ(job.state(), State::Unfinished);
    EXPECT_TRUE(job.isPending());
    // A pending job goes on under its first id; the new id and the empty request are ignored.
    EXPECT_EQ(job.start("two", {}, {}), Step::Submit);
    EXPECT_EQ(job.requestId(), "one");
    job.refused(402); // it may have taken the last credit itself
    EXPECT_TRUE(job.isPending());
    job.resume();
    // With an id from the server the job is known to exist, so from here on the steps are to wait
    // and ask, not to submit.
    EXPECT_EQ(job.heard({.id = "7"}), Step::Wait);
    EXPECT_EQ(job.timeToAsk(), Step::Ask);
    // A failing server interrupts the asking but doesn't end the job: the next start() asks again,
    // even when called with another id.
    job.refused(503);
    EXPECT_EQ(job.state(), State::Interrupted);
    EXPECT_EQ(job.timeToAsk(), Step::Rest); // nobody asks by himself
    EXPECT_EQ(job.start("two", {}, {}), Step::Ask);
    EXPECT_EQ(job.heard({.id = "7", .state = AiJobStatus::Succeeded}), Step::Prepare);
    // The job succeeded but its picture can't be used. It no longer counts as pending, yet
    // resume() can still fetch the result again.
    job.unusable();
    EXPECT_FALSE(job.isPending());
    EXPECT_EQ(job.resume(), Step::Ask); // it is paid for
    // The server doesn't know the job any more, so there is nothing left to resume and the next
    // start() takes its own id.
    job.refused(404);
    EXPECT_EQ(job.state(), State::Refused);
    EXPECT_EQ(job.resume(), Step::Rest);
    EXPECT_EQ(job.start("two", wish(), "jpeg"), Step::Submit);
    EXPECT_EQ(job.requestId(), "two");
    // 402 ends the job here but not above, because no answer was lost before it: a first
    // submission that is refused leaves no doubt about its outcome.
    for (const int status : {400, 401, 402, 403, 413, 422}) {
        job = {};
        job.start("one", wish(), "jpeg");
        job.refused(status);
        EXPECT_FALSE(job.isPending()) << status;
    }
}

TEST(AiJobAnswer, IsReadWithCare) {
    // Width and height are what the answer claims, independent of the picture inside. That lets a
    // picture of 8 x 8 stand for 6000 x 4000, the 24 million pixels still allowed, and for one
    // pixel more.
    const auto answer = [](const QString &mime, const QByteArray &picture, int width, int height) {
        const QString result = QString(R"("result": {"imageBase64": "%1", "mime": "%2", "width": %3, "height": %4})");
        return R"({"id": "7", "status": "succeeded", )" +
               result.arg(QString::fromLatin1(picture.toBase64()), mime).arg(width).arg(height).toUtf8() + "}";
    };
    const QByteArray jpeg = compressJpeg(plain(8, 8), 90), png = encodePng(plain(8, 8));
    const QString invalid = "生成图片无效，请联系管理员";
    // The mime type has to match the bytes, so a JPEG sent as PNG is invalid. The last case begins
    // with FF D8 like a JPEG, but is 13 MiB long.
    struct {
        int status;
        QByteArray body;
        QString problem;
    } const cases[] = {
        {200, R"({"id": "7", "status": "queued"})", ""},
        {200, R"({"id": "", "status": "queued"})", "后台任务状态无效"},
        {200, R"({"id": "7", "status": "done"})", "后台任务状态无效"},
        {200, "<html>Room number", "后台返回格式异常"},
        {503, "{}", "模板生成服务暂不可用 (503)"},
        {422, R"({"error": "描述过长"})", "描述过长"},
        {200, R"({"id": "7", "status": "succeeded", "result": {}})", "后台未返回生成图片"},
        {200, answer("image/jpeg", jpeg, 6000, 4000), ""},
        {200, answer("image/jpeg", jpeg, 24'000'001, 1), invalid},
        {200, answer("image/png", png, 8, 8), ""},
        {200, answer("image/png", jpeg, 8, 8), invalid},
        {200, answer("image/jpeg", jpeg, 0, 8), invalid},
        {200, answer("image/jpeg", QByteArray(13 << 20, '\xFF').replace(1, 1, "\xD8"), 8, 8), invalid},
    };
    for (const auto &c : cases)
        EXPECT_EQ(problemOf([&] { readJobAnswer({.status = c.status, .body = c.body}); }), c.problem);
}

TEST(AiTemplatePictures, FitThePaper) {
    const auto jpeg = [](int width, int height) { return compressJpeg(plain(width, height), 80); };
    // Cut to the aspect first, then shrunk to the long side, 2048 unless told otherwise. 2000 high
    // at 2/3 gives 1333 wide and stays so; 6000 x 4000 is cut to 4000 square, then shrunk to 2048,
    // or left alone under a limit of 4096.
    EXPECT_EQ(fitImageToAspect(jpeg(3000, 2000), {.aspect = 2 / 3.0}).size(), QSize(1333, 2000));
    EXPECT_EQ(fitImageToAspect(jpeg(6000, 4000), {.aspect = 1}).size(), QSize(2048, 2048));
    EXPECT_EQ(fitImageToAspect(jpeg(6000, 4000), {.aspect = 1, .longSide = 4096}).size(), QSize(4000, 4000));
    // See-through parts come out white.
    const QImage seeThrough = plain(60, 40, Qt::transparent);
    EXPECT_EQ(fitImageToAspect(encodePng(seeThrough), {.aspect = 1}).pixelColor(5, 5), QColor(Qt::white));

    // The right half is 150 x 200, cut to a square and shrunk to 50. A pixel close to the left
    // edge is tested because blue would show there first if the part began too far left.
    QImage halves = plain(300, 200, Qt::blue);
    QPainter(&halves).fillRect(150, 0, 150, 200, Qt::red);
    const QImage right =
        fitImageToAspect(encodePng(halves), {.aspect = 1, .longSide = 50, .part = QRectF(0.5, 0, 0.5, 1)});
    EXPECT_EQ(right.size(), QSize(50, 50));
    EXPECT_EQ(right.pixelColor(1, 25), QColor(Qt::red));

    const QString size = "参考图不能超过 2400 万像素或单边 12000 像素", kind = "请选择 20MB 以内的 JPEG 或 PNG 参考图";
    const auto problem = [](const QByteArray &file, const PictureFit &fit = {}) {
        return problemOf([&] { fitImageToAspect(file, fit); });
    };
    EXPECT_EQ(problem("GIF89a..."), kind);
    // A valid JPEG filled up with blanks to one byte more than 20 MiB.
    EXPECT_EQ(problem(jpeg(8, 8).leftJustified((20 << 20) + 1)), kind);
    // Breaks the limit for one side alone, with few pixels; the next one has sides within it but
    // 24,004,000 pixels.
    EXPECT_EQ(problem(jpeg(12001, 10)), size);
    EXPECT_EQ(problem(jpeg(4000, 6001)), size);
    // The first 60 bytes still begin like a PNG, so the kind is accepted and the decoding fails.
    EXPECT_EQ(problem(encodePng(plain(60, 40)).first(60)), "图片无法解码，请换一张 JPEG 或 PNG");
    // A hundredth of 60 pixels is less than one pixel wide.
    EXPECT_EQ(problem(jpeg(60, 40), {.part = QRectF(0, 0, 0.01, 1)}), "参考图裁切区域无效");
}

TEST(AiTemplatePictures, BecomeATemplate) {
    AiTemplateRequest request = wish();
    request.names = " 小雨 ";
    QImage painted = plain(400, 600);
    QPainter painter(&painted);
    // The first photo is marked at 40, 60 with 320 x 210 on this canvas of 400 x 600. The painted
    // opening starts 4 pixels further left and isn't quite white; the second lies exactly on its
    // mark.
    painter.fillRect(36, 60, 320, 210, QColor(252, 251, 247)); // a little beside the marked place
    painter.fillRect(40, 300, 320, 180, Qt::white);
    painter.fillRect(36, 60, 34, 30, Qt::darkGreen); // a leaf over a corner stays
    painter.end();
    const DesignedTemplate made = templateFromAi(request, painted, "ai-X");
    QStringList ids;
    for (const TemplateElement &element : made.design.elements)
        ids << element.id;
    // There is no element for the date, because the request has none.
    EXPECT_EQ(ids, QStringList({"ai-X-photo-0", "ai-X-photo-1", "ai-X-bg", "ai-X-names"}));
    EXPECT_EQ(made.design.elements[3].text, "小雨");
    // An element's x is its middle. Its left edge is at 36 / 400 = 0.09, where the opening was
    // painted, and not at the marked 0.1.
    EXPECT_NEAR(made.design.elements[0].x - made.design.elements[0].w / 2, 0.09,
                1e-6); // no gap between it and the frame
    const QImage ground = QImage::fromData(made.picture.picture.read());
    EXPECT_EQ(ground.pixelColor(200, 150).alpha(), 0);
    EXPECT_EQ(ground.pixelColor(200, 400).alpha(), 0);
    // Lies in the strip from 36 to 40, outside the marked region but inside the painted opening,
    // so it has to be cut out as well.
    EXPECT_EQ(ground.pixelColor(37, 200).alpha(), 0);
    EXPECT_EQ(ground.pixelColor(50, 70), QColor(Qt::darkGreen));
    EXPECT_EQ(ground.pixelColor(10, 10), QColor("#7A4B8C"));

    painter.begin(&painted); // over the middle
    painter.fillRect(120, 110, 160, 110, Qt::darkGreen);
    painter.end();
    // Takes `request` and `painted` by reference, so each call below sees the changes made just
    // before it.
    const auto problem = [&] { return problemOf([&] { templateFromAi(request, painted, "ai-Y"); }); };
    EXPECT_EQ(problem(), "照片区域未识别到干净的浅色开口，请检查生成图并调整照片框");
    // The region now spans 60 to 102 pixels in height and ends above the dark block, which starts
    // at 110.
    request.photos[0] = {0.1, 0.1, 0.8, 0.07};
    EXPECT_EQ(problem(), "");
    painter.begin(&painted);
    // The two bars leave a light strip from 377 to 395, 18 of the second photo's 180 pixels. It
    // still holds the middle at 390, so an opening is found but is too small, which gives the
    // other message.
    painter.fillRect(0, 300, 400, 77, Qt::darkGreen);
    painter.fillRect(0, 395, 400, 100, Qt::darkGreen);
    painter.end();
    EXPECT_EQ(problem(), "照片开口过小或不完整，请检查生成图并调整照片框");
}
