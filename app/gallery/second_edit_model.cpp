#include "gallery/second_edit_model.h"

#include <QPointer>

using namespace std::chrono_literals;

void SecondEditModel::work(QCoro::Task<> task) {
    async::detach(this, std::move(task), [this](const Problem &problem) {
        qWarning().noquote() << "[Gallery] 二次美颜失败:" << problem.logged();
        const PrintDesk &desk = services_.desk;
        desk.notices.show(desk.text("edit_failed", {{"reason", problem.text()}}), NoticeService::Problem, 10s);
    });
}

void SecondEditModel::start(const GalleryItemRef &print) {
    if (isBusy_ || !print) return;
    edit_ = {};
    edit_.print = *print;
    work(prepare());
}

QCoro::Task<> SecondEditModel::prepare() {
    const QPointer self = this;
    auto searching = services_.rebeauty.originalsOf(edit_.print);
    const QStringList originals = co_await searching;
    if (!self) co_return;
    if (originals.isEmpty()) {
        services_.desk.notices.show(services_.desk.text("edit_no_original"), NoticeService::Problem, 4s);
        co_return;
    }
    edit_.originals = originals;
    if (const Event *event = services_.events.find(edit_.print.eventId)) edit_.eventName = event->name;
    co_await services_.templates.ensureLoaded();
    if (!self) co_return;
    if (services_.templates.findTemplate(edit_.print.templateId)) {
        chooseTemplate(edit_.print.templateId);
        co_return;
    }
    templates_ = offerTemplates(services_.templates, services_.events.find(edit_.print.eventId), true).templates;
    emit changed();
    if (templates_.isEmpty())
        services_.desk.notices.problem(services_.desk.text("edit_no_template"));
    else
        emit templateWanted();
}

void SecondEditModel::chooseTemplate(const QString &id) {
    const Template *const design = services_.templates.findTemplate(id);
    if (!design || isBusy_) return;
    edit_.design = *design;
    work(edit(this, services_, edit_));
}

// It goes on when its page has gone.
QCoro::Task<> SecondEditModel::edit(QPointer<SecondEditModel> self, Services services, Rebeauty::Edit edit) {
    const QVariantMap photo{{"photo", edit.originals.first()}};
    auto asking = services.navigator.askRoute("/beauty", photo);
    const QVariant answer = co_await asking;
    const QVariant settings = answer.toMap().value("settings");
    if (!settings.isValid()) co_return; // it was left
    edit.look = services.lookOf(settings.toMap());
    const auto setBusy = [self](bool busy) {
        if (!self) return;
        self->isBusy_ = busy;
        emit self->changed();
    };
    setBusy(true);
    const auto end = qScopeGuard([setBusy] { setBusy(false); });
    auto making = services.rebeauty.make(edit);
    co_await making;
    services.desk.notices.show(services.desk.text("edit_done"), NoticeService::Success, 4s);
}
