/*
 * Shows the settings of one camera as rows and writes a chosen value back, with DeviceCenter doing
 * the slow part in coroutines. Both refresh() and choose() call begin(), which raises request_,
 * and then hand a task to follow(). Whatever comes back under an older number is dropped, be it a
 * list, a success or a failure. A write ends by reading the list again under its own number.
 */
#include "camera_control/brand_params_model.h"

BrandParamsModel::BrandParamsModel(DeviceCenter &center, const LocaleService &locale, QString deviceKey)
    : center_(center), locale_(locale), deviceKey_(std::move(deviceKey)) {
    refresh();
}

bool BrandParamsModel::serves(DeviceCenter &center, const QString &deviceKey) {
    CameraDriver *driver = center.hub().service().driverFor(deviceKey);
    return driver && driver->brandParams() && !driver->hasParamAccess(deviceKey); // some drivers have both kinds
}

QString BrandParamsModel::labelOf(const QString &name) const {
    static const QStringList known{"iso", "av", "tv", "wb", "kelvin", "mode"};
    return known.contains(name) ? locale_.text("brand_" + name) : name;
}

QList<BrandParamRow> BrandParamsModel::rows() const {
    QList<BrandParamRow> rows;
    for (const BrandParam &param : params_) {
        BrandParamRow row{param.name, labelOf(param.name), locale_.text("brand_current", {{"value", param.current}})};
        row.writable = param.isWritable;
        for (const auto &option : param.options) {
            // A current value that is not among the options leaves the index at -1, and the hint
            // tells it instead.
            if (option.value == param.current) row.index = int(row.choices.size());
            row.choices << (option.key.isEmpty() ? option.label : locale_.text(option.key));
        }
        rows << row;
    }
    return rows;
}

void BrandParamsModel::begin() {
    ++request_;
    loading_ = true;
    message_.clear();
    emit changed();
}

void BrandParamsModel::follow(QCoro::Task<> task, const char *failure) {
    // Takes request_ as it is now, so begin() must have run before; otherwise a failure would
    // count as that of the previous request.
    async::detach(this, std::move(task), [this, failure, request = request_](const Problem &problem) {
        if (request != request_) return;
        loading_ = false;
        message_ = locale_.text(failure, {{"problem", problem.text()}});
        emit changed();
    });
}

void BrandParamsModel::refresh() {
    params_.clear();
    begin();
    follow(listNow(request_), "brand_read_failed");
}

QCoro::Task<> BrandParamsModel::listNow(int request) {
    // The model may be gone when the reading ends, so `self` is tested before any member is
    // touched.
    const QPointer self = this;
    auto reading = center_.readBrand(deviceKey_);
    const QList<BrandParam> params = co_await reading;
    if (!self || request != request_) co_return;
    params_ = params;
    loading_ = false;
    emit changed();
}

void BrandParamsModel::choose(const QString &name, int index) {
    const auto param = std::ranges::find(params_, name, &BrandParam::name);
    // Nothing is accepted while a read or write is under way, so two writes from here can't
    // overlap.
    if (loading_ || param == params_.end() || !param->isWritable || index < 0 || index >= param->options.size()) return;
    begin();
    follow(setNow(request_, name, param->options[index].value), "brand_not_applied");
}

QCoro::Task<> BrandParamsModel::setNow(int request, QString name, qint64 value) {
    const QPointer self = this;
    auto writing = center_.writeBrand(deviceKey_, name, value);
    const BrandParam now = co_await writing;
    // Compares what the camera reports after the write; a value it silently refused becomes a
    // failure, which follow() shows.
    if (now.current != value) throw Problem("相机参数写入未通过读回确认");
    if (!self || request != request_) co_return;
    auto listing = listNow(request);
    co_await listing;
    // listNow() returns quietly when it has been overtaken, so this is asked again; the message
    // would otherwise land on a newer request.
    if (!self || request != request_) co_return;
    message_ = locale_.text("brand_applied", {{"name", labelOf(now.name)}});
    emit changed();
}
