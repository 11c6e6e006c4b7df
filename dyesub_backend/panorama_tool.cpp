/*
 * Carries out one operation from the command line: status, selftest or print. run_tool() checks
 * the order first; selftest then only prepares the panels, while the other two look up the queue's
 * serial number, take the lock and open the printer. Printing goes copy by copy: wait until the
 * printer is ready, send the panels, then confirm the cut by comparing its counters with those
 * read before. Failures go through report.fail(), and the code after it counts on its not
 * returning; run_tool() turns an Over into the exit status.
 */
#include "dyesub_backend/panorama_tool.h"

#include "dyesub_backend/print_loop.h"
#include "dyesub_backend/queue_lookup.h"
#include "dyesub_backend/spool_builder.h"

#include <QFile>
#include <charconv>
#include <cstring>

namespace dyesub {
namespace {

constexpr const char *unready = "DS620 尚未就绪、环境不适合全景或相纸不足";
constexpr const char *interrupted = "全景传输中断，请核对出纸后处理";

struct Order {
    explicit Order(std::span<const char *const> arguments)
        : operation(arguments.empty() ? "" : arguments[0]), given(arguments) {}

    std::string operator[](const char *name) const { // empty if it isn't given
        // Names stand at the odd places, each with its value behind it. A last name without a
        // value is passed over, and of two equal names the first counts.
        for (size_t i = 1; i + 1 < given.size(); i += 2)
            if (std::strcmp(given[i], name) == 0) return given[i + 1];
        return {};
    }

    const std::string operation;
    // Has to stay above `panels` and `copies`: members are initialized in this order, and those
    // two already search `given`.
    const std::span<const char *const> given;
    // A value that is absent or no number becomes 0, which check() refuses for print and selftest.
    const int panels = number_in((*this)["--panels"]).value_or(0);
    const int copies = number_in((*this)["--copies"]).value_or(0);
};

// Whatever goes wrong in `work` ends the operation: the log reads what it was, the operator this message.
template <class Work>
auto attempt(const Report &report, const char *message, const Work &work) {
    try {
        return work();
    } catch (const std::exception &problem) {
        report.error(problem.what());
        report.fail(message);
    }
}

void check(const Report &report, const Order &order) {
    if (order.given.empty()) report.fail("缺少操作参数");
    if (order["--sdk-root"].empty()) report.fail("缺少全景数据目录");
    // A status needs no picture, so the checks below are not for it.
    if (order.operation == "status") return;
    if (order.operation != "print" && order.operation != "selftest") report.fail("未知的全景操作");
    if (order["--source"].empty() || order.panels < 2 || order.panels > 3 || order.copies < 1 || order.copies > 100)
        report.fail("全景尺寸或份数无效");
}

std::vector<Panel> prepare_panels(const Report &report, const Order &order) {
    report.tell("preparing", "正在准备完整全景图与接缝补偿");
    return attempt(report, "全景图解码或分段协议校验失败", [&] {
        const SeamTable seams(order["--sdk-root"]);
        const QString source = QFile::decodeName(order["--source"].c_str());
        const Bytes job = make_spool(read_panorama(source, order.panels), order.panels, source + ".dnp-spool");
        std::vector<Panel> panels = split_panorama(job, seams);
        // Checked before a printer is even asked to be ready. The exception lands in attempt() and
        // reaches the operator with the same message as a picture that can't be read.
        if (int(panels.size()) != order.panels || !std::ranges::all_of(panels, is_sound))
            throw std::runtime_error("The printjob has unsound panels");
        return panels;
    });
}

void write_panels(const Report &report, const std::vector<Panel> &panels, const std::string &folder) {
    for (const Panel &panel : panels) {
        QFile file(QFile::decodeName((folder + "/panel-" + std::to_string(panel.number) + ".dnp").c_str()));
        // Unbuffered, so that a full disk shows in the result of write() and not only when the
        // file is closed.
        if (!file.open(QIODevice::WriteOnly | QIODevice::Unbuffered)) report.fail("无法写入离线验证数据");
        const qint64 size = qint64(panel.data.size());
        if (file.write(reinterpret_cast<const char *>(panel.data.data()), size) != size)
            report.fail("离线数据未完整保存");
    }
}

void test_offline(const Report &report, const Order &order) {
    const std::vector<Panel> panels = prepare_panels(report, order);
    if (const std::string folder = order["--inspect-dir"]; !folder.empty()) write_panels(report, panels, folder);
    // The overlap, rows and width are written out here, so they have to change together with
    // panel_rows, panel_advance and native_width.
    report.tell("preparing", "离线分段与连续全景指令校验通过；未连接打印机",
                "\"offline\":true,\"panels\":" + std::to_string(order.panels) +
                    ",\"overlapPixels\":600,\"panelRows\":2436,\"nativeWidth\":1920,\"spoolVerified\":true");
}

bool is_queue_idle(const std::string &serial) {
    try {
        return queues_idle(serial);
    } catch (const std::exception &) { // who can't be asked may be printing
        return false;
    }
}

// How many panels a panorama may have that begins now.
int most_panels(const Ds620 &printer, const Readings &now) {
    const bool takes_any = printer.joins_panels && printer.media == 310;
    // The longer one is tried first. With four sheets left, three panels are refused and two are
    // possible; a printer that is still busy gives 0.
    for (const int panels : {3, 2})
        if (takes_any && readiness(now, panels) == Readiness::ready) return panels;
    return 0;
}

void tell_status(const Report &report, Ds620 &printer) {
    // Wider than what print() takes: sheets of 6×4 can be counted too, though no panorama fits
    // them.
    if ((printer.media != 310 && printer.media != 300) || printer.is_sticker)
        report.fail("设备装载的媒体尚不支持余量统计");
    const Readings now = attempt(report, "无法读取完整 DS620 硬件状态", [&] { return printer.readings(); });
    char evidence[768];
    std::snprintf(evidence, sizeof evidence,
                  "\"deviceStatus\":%d,\"status\":%d,\"panoramaStatus\":%d,\"pendingQuantity\":%d,"
                  "\"mediaUnit\":\"%s\",\"mediaRemaining\":%d,\"counterL\":%d,\"counterP\":%d,"
                  "\"mostPanels\":%d,\"transport\":\"macos-usb\"",
                  is_idle(now.status) ? 65537 : 65538, now.status, now.panorama, now.pending,
                  printer.media == 310 ? "6x8" : "4x6", now.remaining, now.lifetime, now.cuts,
                  most_panels(printer, now));
    report.tell("status", "已读取 DS620 硬件状态", evidence);
}

// Nothing is sent yet, so a printer that is warm or busy gets its time.
Readings wait_until_ready(const Report &report, Ds620 &printer, const std::string &serial, int panels) {
    while (true) {
        // Asked anew in each round, as the result becomes the starting point for cut_since() and
        // must date from just before the first panel.
        const Readings now = attempt(report, unready, [&] { return printer.readings(); });
        if (report.is_stopped() || report.is_unheard()) report.fail("全景任务已停止");
        const Readiness state = readiness(now, panels);
        // Too few sheets, an error or a busy queue end the wait at once. Only Readiness::soon goes
        // another round.
        if (state == Readiness::no || !is_queue_idle(serial)) report.fail(unready);
        if (state == Readiness::ready) return now;
        // Gives up while a tenth of the time is left: of 100 seconds, the last 10 are not waited
        // for. So the operator gets this message and not that of an expired limit.
        if (report.time_left() < report.limits.preparing / 10) report.fail(unready);
        report.pause();
    }
}

void confirm_cut(const Report &report, Ds620 &printer, const Readings &before, int panels) {
    constexpr const char *unconfirmed = "未获得完整切纸确认，请核对成品，禁止自动重打";
    // Counts the pauses only, not the time that the questions take. The printer is asked at least
    // once, even with a limit of 0.
    for (Time waited{0};; waited += report.limits.pause) {
        const Readings now = attempt(report, unconfirmed, [&] { return printer.readings(); });
        const Cut cut = cut_since(before, now, panels);
        // Comes before the look at is_stopped(), so a copy that is already cut counts although a
        // stop was asked for.
        if (cut == Cut::confirmed) return;
        // An error also makes the cut wrong, so the next line ends the operation; this one only
        // puts the reason in the log first.
        if (is_error(now.status)) report.error(status_text(now.status));
        if (cut == Cut::wrong || report.is_stopped() || waited >= report.limits.cut) report.fail(unconfirmed);
        report.tell("printing", "等待打印机计数器与最终切纸确认");
        report.pause();
    }
}

void print_copy(Report &report, Ds620 &printer, PrintLoop &loop, const Readings &before,
                const std::vector<Panel> &panels) {
    for (const Panel &panel : panels) {
        if (report.is_stopped()) report.fail("已停止发送，请核对未完成全景及设备状态");
        // Before the first panel nothing has gone out and the printer is merely not ready. From
        // the second on, a failure leaves a panorama half sent, which needs the other message.
        attempt(report, report.may_output ? interrupted : unready, [&] { loop.wait_for_room(panel); });
        if (panel.number == 0) {
            // Set before the sending and not after it, as a transfer that breaks off may already
            // have put something on paper.
            report.may_output = true;
            report.tell("sending", "开始发送连续全景，断线后不会自动重打");
            report.allow(report.limits.sending);
        }
        attempt(report, interrupted, [&] { loop.send(panel); });
        ++report.submitted;
        report.tell("printing", "分段已发送，等待整张全景切纸确认");
    }
    // The wait is given a way to see that the cut has already happened. The verdict is left to
    // confirm_cut(), which reads the counters again.
    attempt(report, interrupted, [&] {
        loop.wait_for_rest([&] { return cut_since(before, printer.readings(), int(panels.size())) == Cut::confirmed; });
    });
    confirm_cut(report, printer, before, int(panels.size()));
    ++report.completed;
    report.tell("printing", "已确认一份全景完成切纸", "\"cutVerified\":true");
    // The next copy waits for the printer again, so the limit for sending no longer fits.
    report.allow(report.limits.preparing);
}

void print(Report &report, const Order &order, Ds620 &printer) {
    report.may_pass = printer.joins_panels;
    if (!printer.joins_panels || printer.media != 310 || printer.is_sticker)
        report.fail("需要支持连续全景的 DS620 固件及普通 6×8 相纸");
    if (report.is_stopped()) report.fail("已在发送前取消");
    // Lowered while the panels are prepared, as a failure there comes from the picture or the data
    // and not from the printer's state.
    report.may_pass = false;
    // Prepared once and sent again for each copy.
    const std::vector<Panel> panels = prepare_panels(report, order);
    report.may_pass = true;
    PrintLoop loop(printer, report);
    for (int copy = 0; copy < order.copies; ++copy) {
        // Every copy needs readings of its own, since the one before has moved the counters.
        const Readings before = wait_until_ready(report, printer, printer.serial, order.panels);
        print_copy(report, printer, loop, before, panels);
    }
    report.tell("completed", "全景打印已完成并确认切纸", "\"cutVerified\":true,\"transport\":\"macos-usb\"");
}

void use_printer(Report &report, const Order &order) {
    report.allow(order.operation == "status" ? report.limits.status : report.limits.preparing);
    constexpr const char *no_queue = "请选择带序列号的 DS620 USB 本地打印队列";
    const std::optional<std::string> serial =
        attempt(report, no_queue, [&] { return queue_serial(order["--printer"]); });
    if (!serial) report.fail(no_queue);
    report.may_pass = true; // it may be off, or busy
    // Held until this function returns, so through the whole print. It is taken before the queue
    // is looked at and the USB device opened, so that two runs can't both find the printer free.
    const PrinterLock lock(*serial);
    if (!lock.is_held()) report.fail("DS620 正由其他全景任务使用");
    if (!is_queue_idle(*serial)) report.fail("DS620 的系统队列仍有任务，请完成后再提交全景");

    // Declared before the printer, which keeps a reference to it and so has to go first.
    UsbPrinter usb(report, *serial);
    Ds620 printer = attempt(report, "DS620 状态初始化失败", [&] { return Ds620(usb); });
    if (printer.serial != *serial) report.fail("打印机序列号与所选系统队列不一致");
    order.operation == "status" ? tell_status(report, printer) : print(report, order, printer);
}

} // namespace

int run_tool(std::span<const char *const> arguments, const Limits &limits) {
    const Order order(arguments);
    Report report(limits, order["--cancel-file"]);
    try {
        check(report, order);
        order.operation == "selftest" ? test_offline(report, order) : use_printer(report, order);
        return 0;
    } catch (const Over &over) {
        return over.exit_status;
    }
}

Readiness readiness(const Readings &now, int panels) {
    constexpr int kept_back = 2; // sheets that the printer wants to have left at the last panel
    // Three panels need five sheets and two need four. Neither this nor an error passes by
    // waiting, unlike the states that give `soon` below.
    if (is_error(now.status) || now.remaining < panels + kept_back) return Readiness::no;
    return is_idle(now.status) && now.pending == 0 && now.panorama == 0 ? Readiness::ready : Readiness::soon;
}

// A panorama is cut once, and the life counter grows by two for each panel: three panels make 1
// and 6. With 0 and 4 it is still under way; 2 cuts or a life of 7 mean that something else was
// printed, or counted, in between. Even 1 and 6 stay open until the printer is idle with nothing
// pending.
Cut cut_since(const Readings &before, const Readings &now, int panels) {
    const int cuts = now.cuts - before.cuts, life = now.lifetime - before.lifetime;
    if (is_error(now.status) || cuts < 0 || cuts > 1 || life < 0 || life > 2 * panels) return Cut::wrong;
    return cuts == 1 && life == 2 * panels && is_idle(now.status) && now.pending == 0 ? Cut::confirmed : Cut::open;
}

} // namespace dyesub
