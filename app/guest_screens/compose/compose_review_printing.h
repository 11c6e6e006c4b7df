#pragma once

#include "printing/printer_choice.h"
#include "printing/printer_service.h"
#include "session/guest_print.h"

// What has become of an order, for guests' phones. It is told also when the page has gone.
struct OrderNews {
    QString status, message; // "queued", "submitted", "failed" or "cancelled"; empty: nothing was ordered
};
QString orderedText(int copies);

// Orders copies of a guest's finished print. What has been ordered goes on when the page has gone; notices tell if it
// fails.
class ComposeReviewPrinting : public QObject {
    Q_OBJECT

public:
    struct Services {
        PrinterService &printers;
        PrinterProfileService &profiles;
        NoticeService &notices;
        const LocaleService &locale;
    };
    ComposeReviewPrinting(const Services &services, const Template &design);

    static constexpr int mostCopies = 20;

    int copies() const { return copies_.value_or(1); }
    bool setCopies(int copies);             // false: not now
    bool isReady() const { return ready_; } // it is known which printers there are, or that there is none
    bool isSubmitting() const { return submitting_; }
    std::shared_ptr<const OrderNews> news() const { return news_; }

    // True when the order is safe, whether a printer is ready for it or not.
    QCoro::Task<bool> print(std::shared_ptr<const GuestPrint> print);

signals:
    void changed();

private:
    void load();
    QCoro::Task<> loadNow();
    void setSubmitting(bool submitting);

    const Services services_;
    const Template design_;
    QList<PrinterProfile> profiles_;
    QString problem_;           // why there are none
    std::optional<int> copies_; // the profile's until the guest chooses
    bool ready_ = false, submitting_ = false;
    const std::shared_ptr<OrderNews> news_ = std::make_shared<OrderNews>();
};
