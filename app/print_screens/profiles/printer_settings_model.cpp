/*
 * Holds a conversation with a printer's driver. Each question sends the current ticket with one
 * option and choice through ask(), and the answer replaces the whole offer, from which chosen
 * values, paper and limits are read. busy_ keeps change() and accept() from asking while an answer
 * is due. A size typed by the operator waits in typed_ until useTypedPaper() or accept() sends it.
 */
#include "print_screens/profiles/printer_settings_model.h"

#include <QPointer>

namespace {

const QString paperOption = "PageSize";
// An inch has 72 points and 25.4 mm.
constexpr double pointsPerMm = 72 / 25.4;

// Points are rounded to two decimals: 100 × 150 mm becomes "Custom.283.46x425.2".
QString typedPaper(const QSizeF &millimetres) {
    const auto points = [](double length) { return QString::number(std::round(length * pointsPerMm * 100) / 100); };
    return "Custom." + points(millimetres.width()) + "x" + points(millimetres.height());
}

QString lengthText(double millimetres) { return QString::number(std::round(millimetres * 10) / 10); }

} // namespace

PrinterSettingsModel::PrinterSettingsModel(PrinterList &printers, const PrinterInfo &printer, const QString &ticket)
    : printers_(printers), printerId_(printer.id), printerName_(printer.name) {
    // The first question names no option and only fetches the offer for the given ticket. The
    // handler is empty because ask() puts the errors it catches into problem_.
    async::detach(this, ask(ticket, {}, {}), [](const Problem &) {});
}

void PrinterSettingsModel::change(const QString &option, const QString &choice) {
    // A choice made before the first offer or during another question is dropped, not queued,
    // since the ticket it would build on is about to be replaced.
    if (isReady() && !busy_) async::detach(this, ask(offer_.ticket, option, choice), [](const Problem &) {});
}

QCoro::Task<> PrinterSettingsModel::ask(QString ticket, QString option, QString choice) {
    const QPointer self = this;
    busy_ = true;
    emit changed();
    QString problem;
    std::optional<DriverOffer> answer;
    try {
        PrintDriver *driver = printers_.driverFor(printerId_, PrinterProfile().printMode);
        if (!driver) throw Problem("无法打开打印机系统设置");
        auto asking = driver->offer(printerId_, ticket, option, choice);
        answer = co_await asking;
    } catch (const std::exception &error) {
        problem = Problem::of(error).text();
    }
    // The model may have been destroyed during the wait, so members are touched only after this
    // check.
    if (!self) co_return;
    busy_ = false;
    problem_ = problem;
    // The typed size is dropped even if the driver refused it, so a later accept() does not send
    // it again. Answers about other options leave it alone.
    if (option == paperOption) typed_.reset();
    if (answer) show(*answer, option);
    emit changed();
    if (!rows_.isEmpty()) emit dataChanged(index(0), index(rowCount() - 1)); // a refused choice goes back, too
}

void PrinterSettingsModel::show(const DriverOffer &offer, const QString &option) {
    QStringList adjusted;
    // Compares the new offer with the old one, so this has to run before offer_ is replaced. The
    // first offer comes with an empty option and lists nothing as adjusted.
    for (const DriverOption &one : offer.options)
        if (!option.isEmpty() && one.name != option && offer.chosen[one.name] != offer_.chosen[one.name])
            adjusted << one.label;
    adjusted_ = adjusted.join("、");
    // Has to be read before the assignment, which makes the model ready. Groups and rows are built
    // from the first offer only; later ones change just the values that data() reads from offer_.
    const bool isFirst = !isReady();
    offer_ = offer;
    if (!isFirst) return;
    for (const DriverOption &one : offer.options)
        if (!groups_.contains(one.group)) groups_ << one.group;
    fillRows();
}

void PrinterSettingsModel::setGroup(int group) {
    group_ = group;
    fillRows();
    emit changed();
}

void PrinterSettingsModel::fillRows() {
    beginResetModel();
    rows_.clear();
    // An option with a single choice leaves nothing to decide and gets no row.
    for (const DriverOption &option : offer_.options)
        if (option.group == groups_.value(group_) && option.choices.size() > 1) rows_ << option;
    endResetModel();
}

QString PrinterSettingsModel::paperLimits() const {
    const QSizeF &least = offer_.smallestPaperMm, &most = offer_.largestPaperMm;
    return lengthText(least.width()) + "–" + lengthText(most.width()) + " × " + lengthText(least.height()) + "–" +
           lengthText(most.height()) + " mm";
}

void PrinterSettingsModel::choose(const QString &option, int choice) {
    for (const DriverOption &row : rows_) {
        if (row.name != option) continue;
        const QString name = row.choices.value(choice);
        // The bare "Custom" entry carries no size, so the present paper's size is sent with it.
        if (option == paperOption && name == "Custom")
            change(option, typedPaper(within(paper())));
        else
            change(option, name);
        return;
    }
}

void PrinterSettingsModel::typePaper(int side, double millimetres) {
    // Starts from what was typed before, or else from the present paper, so the other side is
    // kept: on 100 × 150 mm, typing a width of 120 gives 120 × 150. Zero and negative lengths
    // change neither side.
    QSizeF size = typed_.value_or(paper());
    if (millimetres > 0) side == 0 ? size.setWidth(millimetres) : size.setHeight(millimetres);
    typed_ = size;
}

void PrinterSettingsModel::useTypedPaper() {
    if (typed_) change(paperOption, typedPaper(within(*typed_)));
}

QSizeF PrinterSettingsModel::within(const QSizeF &paper) const { // what the printer takes
    // Each side is limited on its own: with limits of 50 × 90 and 330 × 480 mm, 40 × 500 becomes
    // 50 × 480.
    return paper.expandedTo(offer_.smallestPaperMm).boundedTo(offer_.largestPaperMm);
}

// These are the IPP values: 3 is portrait and 4 is landscape, which isLandscape() tests for.
void PrinterSettingsModel::setLandscape(bool landscape) { change("orientation-requested", landscape ? "4" : "3"); }

void PrinterSettingsModel::accept() {
    if (!isReady() || busy_) return;
    // A size still waiting in typed_ has to go to the driver first, so that the accepted offer
    // contains it.
    if (typed_)
        async::detach(this, acceptTyped(), [](const Problem &) {});
    else
        emit accepted(offer_);
}

QCoro::Task<> PrinterSettingsModel::acceptTyped() {
    const QPointer self = this;
    auto asking = ask(offer_.ticket, paperOption, typedPaper(within(*typed_)));
    co_await asking;
    // After a refusal nothing is accepted, and problem_ keeps the reason for display.
    if (self && problem_.isEmpty()) emit accepted(offer_);
}

QVariant PrinterSettingsModel::data(const QModelIndex &index, int role) const {
    const DriverOption &option = rows_[index.row()];
    switch (role) {
    case Name:
        return option.name;
    case Label:
        return option.label;
    case Labels:
        return option.labels;
    // A typed paper is chosen as, say, "Custom.283.46x425.2", which is not among the choices, so
    // it is looked up as "Custom". The result is -1 if the driver lists no such choice.
    case Current: {
        const QString chosen = offer_.chosen[option.name];
        return option.choices.indexOf(chosen.startsWith(customPrefix) ? "Custom" : chosen);
    }
    default:
        return {};
    }
}

QHash<int, QByteArray> PrinterSettingsModel::roleNames() const {
    return {{Name, "name"}, {Label, "label"}, {Labels, "labels"}, {Current, "current"}};
}
