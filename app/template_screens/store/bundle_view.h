/*
 * Lets QML name a store, a template id and an urgency, and offers the readiness, problem, preview
 * and facts of the matching bundle. All four are read through wanted_, the shared set in which the
 * view has put its wish, so they are empty while nothing is wanted. The destructor takes the wish
 * back.
 */
#pragma once

#include "template_screens/store/template_store_model.h"

#include <QQmlParserStatus>

// A cloud template's bundle for one card or dialog, which wants it as long as it is there.
class BundleView : public QObject, public QQmlParserStatus {
    Q_OBJECT
    Q_INTERFACES(QQmlParserStatus)
    QML_ELEMENT
    Q_PROPERTY(TemplateStoreModel *store MEMBER store_ WRITE setStore)
    Q_PROPERTY(QString templateId MEMBER id_ WRITE setTemplateId)
    Q_PROPERTY(Urgency urgency MEMBER urgency_)
    Q_PROPERTY(bool ready READ isReady NOTIFY changed)
    Q_PROPERTY(QString problem READ problem NOTIFY changed)
    Q_PROPERTY(TemplatePreview preview READ preview NOTIFY changed)
    Q_PROPERTY(QVariant facts READ facts NOTIFY changed) // of what the template is made of

public:
    // The values equal those of CloudBundles, so that one can be cast to the other.
    enum Urgency { Asked = CloudBundles::Asked, TopOfFolder = CloudBundles::TopOfFolder, Seen = CloudBundles::Seen };
    Q_ENUM(Urgency)

    ~BundleView() override { leave(); }

    void setStore(TemplateStoreModel *store);
    void setTemplateId(const QString &id);

    bool isReady() const { return bundle() != nullptr; }
    QString problem() const { return wanted_ ? wanted_->problem(id_) : QString(); }
    TemplatePreview preview() const { return isReady() ? wanted_->previewOf(*bundle()) : TemplatePreview(); }
    QVariantMap facts() const;

    void classBegin() override {}
    void componentComplete() override;

signals:
    void changed();

private:
    // Looked up anew on each call, so that no pointer into the set is kept.
    const TemplateBundle *bundle() const { return wanted_ ? wanted_->find(id_) : nullptr; }
    void leave();
    void follow();

    QPointer<TemplateStoreModel> store_;
    QString id_;
    Urgency urgency_ = Seen;
    // Until componentComplete() sets it, follow() does nothing.
    bool isComplete_ = false;
    // Shared ownership keeps the old set alive until leave() has disconnected from it, even if the
    // store has moved on to a new one.
    std::shared_ptr<CloudBundles> wanted_; // those in which it waits
};
