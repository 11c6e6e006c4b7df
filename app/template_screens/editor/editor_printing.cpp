/*
 * Keeps the printer binding in step with the open template and carries one test print from the
 * button press to its outcome. follow() refills the binding model after a change of document,
 * library or profiles; edits of the binding return through document_.change(), so undo covers
 * them. A test runs from prepareTest() into the coroutine prepareNow(), which composes the print
 * into a temporary file and then publishes test_. endTest() drops the model and clears testing_,
 * which frees the way for the next test.
 */
#include "template_screens/editor/editor_printing.h"

#include "base/files.h"
#include "base/worker.h"
#include "template_screens/editor/new_elements.h"

#include <QPointer>
#include <algorithm>

namespace {

bool hasPhotoCode(const Template &design) {
    return std::any_of(design.elements.begin(), design.elements.end(), [](const TemplateElement &e) {
        return e.visible && e.type == ElementType::Qr && e.qrContent == QrContent::Photo;
    });
}

} // namespace

EditorPrinting::EditorPrinting(EditorState &document, TemplateService &templates, const Booth &booth)
    : document_(document), templates_(templates), booth_(booth), binding_(booth.printers) {
    connect(&document, &EditorState::changed, this, &EditorPrinting::follow);
    connect(&templates, &TemplateService::changed, this, &EditorPrinting::follow);
    connect(&booth_.printers.profiles, &PrinterProfileService::changed, this, &EditorPrinting::follow);
    connect(&binding_, &PrinterBindingModel::edited, this, [this](const QStringList &bound) {
        document_.change([&](Template &design) { design.printerProfileIds = bound; });
    });
}

void EditorPrinting::follow() {
    // current() indexes the list of copies unchecked, and that list is empty until a library has
    // arrived.
    if (document_.count() == 0) return;
    const Template &design = document_.current();
    const Template *stored = templates_.findTemplate(design.id);
    const PrinterProfileService &profiles = booth_.printers.profiles;
    binding_.show(profiles.boundIds(design), stored ? profiles.boundIds(*stored) : QStringList(), canvasAspect(design));
}

void EditorPrinting::prepareTest() {
    // The flag is set before the coroutine starts, so a second press during the work returns here.
    if (std::exchange(testing_, true)) return;
    emit changed();
    async::detach(this, prepareNow(), [this](const Problem &problem) { endTest("模板测试未提交：" + problem.text()); });
}

QCoro::Task<> EditorPrinting::prepareNow() {
    // This object can be destroyed at each co_await, so self is asked before a member is touched
    // again.
    const QPointer self = this;
    // A copy: edits made on the canvas during the waits do not reach this test.
    Template design = document_.current();
    design.elements = cleaned(design);
    const QString picture = folder_.filePath(newElementId("test") + ".jpg"); // a new name: pages cache pictures
    auto test = std::make_unique<TemplateTestPrintModel>(booth_.printers, design, picture);
    co_await test->load();
    if (!self) co_return;
    if (test->printers().isEmpty()) co_return endTest("请先在右侧「打印机绑定」中选择打印配置");
    if (hasPhotoCode(design)) co_return endTest("模板含单张照片二维码：测试打印没有照片编号，请正式拍摄打印后扫码验证");
    PrintOptions options;
    options.eventCodeAddress = booth_.eventCode(design.id);
    if (hasVisibleQr(design) && options.eventCodeAddress->isEmpty())
        co_return endTest("模板含二维码，请先激活活动并完成云相册授权，再打印测试");

    const QList<QByteArray> noPhotos;
    auto composing = booth_.composer.composeWithCodes(design, noPhotos, options);
    const QByteArray print = co_await composing;
    if (!self) co_return;
    // Captures the path and bytes by value, because it runs on another thread and must not depend
    // on this object.
    const auto write = [picture, print] { replaceFile(picture, print); };
    co_await async::inWorker(write);
    if (!self) co_return;
    connect(test.get(), &TemplateTestPrintModel::ended, this, [this](const QString &message, bool printed) {
        endTest(message, printed ? NoticeService::Success : NoticeService::Problem);
    });
    // Published only once the file is written; the early exits above leave test_ null and destroy
    // the local model.
    test_ = std::move(test);
    emit changed();
}

void EditorPrinting::closeTest() {
    // A confirmed test is left alone, so that its ended signal can still report the outcome.
    if (test_ && !test_->isConfirmed()) endTest();
}

void EditorPrinting::endTest(const QString &message, NoticeService::Tone tone) {
    if (TemplateTestPrintModel *ended = test_.release()) ended->deleteLater(); // it may be calling
    testing_ = false;
    emit changed();
    if (!message.isEmpty()) booth_.printers.notices.show(message, tone, std::chrono::seconds(4));
}
