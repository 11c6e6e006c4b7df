/*
 * Runs the form for signing in and registering. sendCode() and submit() check what was typed, set
 * their flag and start a coroutine; success or failure clears the flag again. While either flag is
 * set, both refuse to start and the form can't change its mode. fail() doubles as the way to clear
 * the message, with an empty text, and to announce a change.
 */
#include "cloud/account/login_model.h"

#include "core/legal_documents.h"

using namespace std::chrono_literals;

namespace {

bool isPhone(const QString &text) {
    // A 1 and ten more digits, eleven in all. \A and \z tie the form to the whole text, so a
    // longer number doesn't pass.
    static const QRegularExpression form("\\A1[0-9]{10}\\z");
    return form.match(text.trimmed()).hasMatch();
}

bool isCode(const QString &text) {
    static const QRegularExpression form("\\A[0-9]{6}\\z");
    return form.match(text.trimmed()).hasMatch();
}

} // namespace

LoginModel::LoginModel(const Services &services) : services_(services) {
    connect(&second_, &QTimer::timeout, this, &LoginModel::countDown);
}

void LoginModel::setRegistering(bool registering) {
    // The mode must hold still during a request, since submit()'s failure handler reads it again
    // to choose its message.
    if (busy_ || sendingCode_ || registering_ == registering) return;
    registering_ = registering;
    fail({});
    emit codeUnwanted();
}

void LoginModel::sendCode(const QString &phone) {
    if (busy_ || sendingCode_ || codePause_ > 0) return;
    if (!isPhone(phone)) return fail(services_.locale.text("login_wrong_phone"));
    sendingCode_ = true;
    fail({});
    async::detach(this, askForCode(phone), [this](const Problem &problem) {
        sendingCode_ = false;
        fail(problem.text());
    });
}

QCoro::Task<> LoginModel::askForCode(QString phone) {
    // The model may be gone when the answer comes, so no member is touched before this is checked.
    const QPointer self = this;
    auto asking = services_.account.requestCode(phone);
    const int pause = co_await asking;
    if (!self) co_return;
    sendingCode_ = false;
    // Keeps the countdown within bounds whatever the service answers: 0 becomes 1 second and 1000
    // becomes 300.
    codePause_ = std::clamp(pause, 1, 300);
    second_.start(1s);
    emit changed();
}

void LoginModel::countDown() {
    // One tick a second: a pause of 60 reaches 0 at the sixtieth, and sendCode() works again.
    if (--codePause_ <= 0) second_.stop();
    emit changed();
}

void LoginModel::submit(const QVariantMap &typed) {
    if (busy_ || sendingCode_) return;
    if (!isPhone(typed["phone"].toString()) || typed["password"].toString().size() < 6)
        return fail(services_.locale.text("login_wrong_password"));
    const bool isComplete =
        !typed["name"].toString().trimmed().isEmpty() && isCode(typed["code"].toString()) && typed["agreed"].toBool();
    // Name, code and consent count only when registering; a plain sign-in passes without them.
    if (registering_ && !isComplete) return fail(services_.locale.text("login_incomplete"));
    busy_ = true;
    fail({});
    async::detach(this, enter(typed), [this](const Problem &problem) {
        // Without an answer nobody knows whether the account was made, so a registration gets a
        // message of its own instead of a plain error.
        const bool isUnanswered = problem.code() == HttpClient::unreachable || problem.code() == HttpClient::timedOut;
        busy_ = false;
        fail(registering_ && isUnanswered ? services_.locale.text("login_maybe_made") : problem.text());
    });
}

// The machine gets to know its store right after that; nobody has to wait for it.
QCoro::Task<> LoginModel::enter(QVariantMap typed) {
    const QPointer self = this;
    // Fetched before the wait, because it is used after it even if the model no longer exists.
    MachineService &machine = services_.machine;
    const QString phone = typed["phone"].toString();
    const Secret password(typed["password"].toString());
    auto entering = registering_
                        ? services_.account.signUp(phone, password, typed["name"].toString(), typed["code"].toString())
                        : services_.account.signIn(phone, password);
    co_await entering;
    // Bound to the machine service, so it goes on when the form is closed. Its failure doesn't
    // undo the sign-in.
    async::detach(&machine, machine.heartbeatAnew(), [](const Problem &) {});
    if (!self) co_return;
    // Cleared before the signals, so whoever hears them finds the form idle.
    busy_ = false;
    emit changed();
    emit signedIn();
}

QString LoginModel::documentText(const QString &id) const {
    return legalDocument(id, services_.locale.displayLocale());
}

void LoginModel::fail(const QString &problem) {
    problem_ = problem;
    emit changed();
}
