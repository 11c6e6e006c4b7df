/*
 * Changes camera settings as a unit: each step is checked, written and read back, and a failure
 * puts back what was touched. A colour temperature is turned into such steps here too. Every
 * failed check throws a Problem, which ends the plan.
 */
#include "camera_control/param_plan.h"

#include "camera_control/camera_params.h"

#include <algorithm>

static void require(bool isRight, const char *problem) {
    if (!isRight) throw Problem(problem);
}

static QCoro::Task<> applyStep(ParamAccess camera, ParamStep step, std::shared_ptr<QList<ParamStep>> touched) {
    require(camera.isCurrent(), "相机或页面已切换，停止应用");
    auto before = camera.read(step.name);
    const auto found = co_await before;
    require(found == step.from, "相机参数已改变，请重新分析");
    require(camera.isCurrent(), "相机已切换");
    // Noted before the write, so a step that is refused, throws halfway or doesn't hold is put
    // back as well.
    touched->prepend(step);
    auto writing = camera.write(step.name, step.to);
    const bool accepted = co_await writing;
    require(accepted, "相机拒绝参数");
    require(camera.isCurrent(), "相机已切换");
    auto after = camera.read(step.name);
    const auto kept = co_await after;
    require(kept == step.to, "相机未应用参数，请确认手动模式与可写档位");
    require(camera.isCurrent(), "相机会话已改变，请重新调试");
}

QCoro::Task<> applyParamPlan(ParamAccess camera, QList<ParamStep> steps) {
    const auto touched = std::make_shared<QList<ParamStep>>(); // the latest first
    std::exception_ptr problem;
    for (qsizetype i = 0; i < steps.size() && !problem; ++i) {
        auto applying = applyStep(camera, steps[i], touched);
        try {
            co_await applying;
        } catch (const std::exception &) {
            // Kept for later, because co_await isn't allowed inside a catch block and the undoing
            // has to wait for the camera.
            problem = std::current_exception();
        }
    }
    if (!problem) co_return;
    for (qsizetype i = 0; i < touched->size() && camera.isCurrent(); ++i) {
        auto undoing = camera.write(touched->at(i).name, touched->at(i).from);
        try {
            co_await undoing;
        } catch (const std::exception &) { // the next one may still go back
        }
    }
    std::rethrow_exception(problem);
}

// From another mode at 5200 to 5600 K gives two steps, the mode and then the value; in Kelvin mode
// at 5600 already, none. The value's step starts from `present`, which applyStep checks again
// after the mode has switched.
QList<ParamStep> buildKelvinPlan(int kelvin, std::optional<qint64> whiteBalance, std::optional<qint64> present,
                                 const std::vector<qint64> &whiteBalances) {
    require(isKelvin(kelvin), "请输入 2500–10000 K，步进 100 K");
    require(whiteBalance && present.value_or(0) > 1000, "未读取到相机当前白平衡或色温，请重新读取");
    QList<ParamStep> steps;
    if (whiteBalance != camera_param::kelvinMode) {
        require(std::ranges::count(whiteBalances, camera_param::kelvinMode) > 0, "相机当前未提供可切换的 K 色温模式");
        steps << ParamStep{camera_param::whiteBalance, int(*whiteBalance), camera_param::kelvinMode};
    }
    if (present != kelvin) steps << ParamStep{camera_param::kelvin, int(*present), kelvin};
    return steps;
}
