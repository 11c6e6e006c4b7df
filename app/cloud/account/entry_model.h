#pragma once

#include "cloud/account/login_model.h"

// The way into a new booth: somebody signs in once. From then on it opens by itself, with or without the net.
class EntryModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(State state READ state NOTIFY changed)
    Q_PROPERTY(LoginModel *login READ login CONSTANT)
    Q_PROPERTY(QUrl picture READ picture CONSTANT)

public:
    enum State { Loading, Failed, SignIn, Open };
    Q_ENUM(State)

    explicit EntryModel(const LoginModel::Services &services);

    State state() const { return state_; }
    LoginModel *login() { return &login_; }
    QUrl picture() const;

    Q_INVOKABLE void load(); // and again after a failure

signals:
    void changed();
    void opened(); // once

private:
    QCoro::Task<> loadNow();
    void set(State state);

    AccountService &account_;
    LoginModel login_;
    State state_ = Loading;
};
