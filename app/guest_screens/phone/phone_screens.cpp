/*
 * Builds what phones see of the welcome page and the template page, each as a RemoteScreen of
 * three functions: whether the page is on top, its state as JSON, and what a command does.
 * Starting puts the booth's session into the template page's arguments, and that page describes
 * itself only while the booth is open for this session. A command either returns a text for the
 * guest or throws a Problem.
 */
#include "guest_screens/phone/phone_screens.h"

#include "base/json.h"

RemoteScreen welcomeOnPhones(RemoteBooth &booth, const EventOfToday &today, Navigator &navigator, PageHandle &page) {
    // The scope is made once with the closure, so all states of this screen carry the same one.
    const auto state = [&today, scope = newPhoneScope()] {
        const Event *event = today.event();
        const bool canStart = event && !event->templateIds.isEmpty();
        const QString title = event ? event->name : QString();
        return QJsonObject{{"scope", scope},
                           {"phase", "welcome"},
                           {"title", title.isEmpty() ? "手机遥控拍摄" : title},
                           {"message", canStart ? "与现场屏幕同步操作，点击开始后选择模板。请站在现场相机前。"
                                                : "本活动尚未配置拍摄模板，请联系现场工作人员"},
                           {"selectedTemplateId", event ? QJsonValue(event->activeTemplateId) : QJsonValue()},
                           {"actions", canStart ? QJsonArray{"start"} : QJsonArray()},
                           {"preview", QJsonValue()}};
    };
    const auto start = [&](const QJsonObject &) -> QCoro::Task<QString> {
        // Between the phone's last state and its press the event may have ended or the session
        // been closed.
        if (!today.event() || booth.session().isEmpty()) throw Problem("请重新扫描二维码", "no_session");
        openTemplates(today, navigator, {{phoneSession, booth.session()}});
        co_return QString("已进入模板选择，请选好模板后确认");
    };
    return {[&page] { return page.isOnTop(); }, state, start};
}

RemoteScreen templatesOnPhones(RemoteBooth &booth, TemplateSelectionModel &model, PageHandle &page) {
    const auto state = [&booth, &model, scope = newPhoneScope(), session = page.arguments()[phoneSession].toString()] {
        if (!booth.isOpenFor(session)) return RemoteBooth::unavailable();
        // With nothing selected the index is out of range, and value() gives the fallback with 0
        // photos.
        const TemplateChoice chosen = model.templates().value(model.selected(), {.photos = 0});
        QJsonArray actions;
        // Once the page is being left only "return" stays on offer.
        if (!model.isLeaving() && model.isLoaded()) actions << "selectTemplate";
        if (!model.isLeaving() && model.selected() >= 0) actions << "beginCapture";
        actions << "return";
        return QJsonObject{{"scope", scope},
                           {"phase", "templates"},
                           {"title", "选择拍摄模板"},
                           {"message", "左右浏览模板，确认后进入取景。与现场屏幕选择同步。"},
                           {"selectedTemplateId", chosen.id},
                           {"totalShots", chosen.photos},
                           {"actions", actions}};
    };
    const auto perform = [&model](const QJsonObject &command) -> QCoro::Task<QString> {
        model.stay();
        const QString action = json::text(command, u"action");
        if (action == "selectTemplate") {
            const QString id = json::text(command, u"templateId");
            const QList<TemplateChoice> &templates = model.templates();
            const auto isIt = [&id](const TemplateChoice &choice) { return choice.id == id; };
            // The phone names an id, the model wants a position: the third template gives 2. An id
            // that is not in the list now is refused.
            const auto chosen = std::find_if(templates.begin(), templates.end(), isIt);
            if (chosen == templates.end()) throw Problem("该模板当前不可用", "no_template");
            model.select(int(chosen - templates.begin()));
            co_return QString("模板已选中，点击确认模板进入取景");
        }
        if (action == "beginCapture") {
            model.proceed();
            co_return QString("已确认模板，进入取景");
        }
        model.goBack();
        co_return QString("已返回欢迎页");
    };
    return {[&page] { return page.isOnTop(); }, state, perform};
}
