/*
 * Inherits the profile privately, so the page binds straight to its fields while other classes
 * can't use the editor as a profile. Most properties, derived ones included, share the signal
 * changed(); a write from the page to a plain field emits it by itself, while the methods change
 * several fields first and emit it afterwards. The paper question and the colour import are
 * helpers whose state is passed through, and the driver's dialog has a model of its own that
 * exists only while it is open.
 */
#pragma once

#include "print_screens/paper/paper_drawing.h"
#include "print_screens/print_desk.h"
#include "print_screens/profiles/icc_import.h"
#include "print_screens/profiles/paper_question.h"
#include "print_screens/profiles/printer_settings_model.h"

// What PrinterProfileEditor.qml shows and does: a working copy of one profile, until it is saved. What a printer
// answers counts only while that printer is still the chosen one and nothing newer was asked.
class PrinterProfileEditorModel : public QObject, private PrinterProfile {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the profile list")
    Q_PROPERTY(QString displayName MEMBER displayName NOTIFY changed)
    Q_PROPERTY(QString paperSize MEMBER paperSize NOTIFY changed)
    Q_PROPERTY(int copies MEMBER copies NOTIFY changed)
    Q_PROPERTY(QString quality MEMBER quality NOTIFY changed)
    Q_PROPERTY(bool colorPrint MEMBER colorPrint NOTIFY changed)
    Q_PROPERTY(bool duplex MEMBER duplex NOTIFY changed)
    Q_PROPERTY(bool autoRotate MEMBER autoRotate NOTIFY changed)
    Q_PROPERTY(bool isDefault MEMBER isDefault NOTIFY changed)
    Q_PROPERTY(int outputDpi MEMBER outputDpi NOTIFY changed)
    Q_PROPERTY(int scalePercent MEMBER scalePercent NOTIFY changed)
    Q_PROPERTY(int offsetX MEMBER offsetX NOTIFY changed)
    Q_PROPERTY(int offsetY MEMBER offsetY NOTIFY changed)

    Q_PROPERTY(int panels READ panels WRITE setPanels NOTIFY changed) // of a panorama; 1 for ordinary prints
    Q_PROPERTY(bool isPanorama READ isPanorama NOTIFY changed)
    Q_PROPERTY(bool isDs620 READ isDs620 NOTIFY changed)
    Q_PROPERTY(QSizeF panoramaMm READ panoramaMm NOTIFY changed)

    Q_PROPERTY(bool iccEnabled MEMBER iccEnabled NOTIFY changed)
    Q_PROPERTY(QString iccFile MEMBER iccFile NOTIFY changed)
    Q_PROPERTY(QString iccName MEMBER iccName NOTIFY changed)
    Q_PROPERTY(int iccIntent MEMBER iccIntent NOTIFY changed)
    Q_PROPERTY(bool importing READ isImporting NOTIFY changed)

    Q_PROPERTY(QStringList printerNames READ printerNames CONSTANT)
    Q_PROPERTY(int printerIndex READ printerIndex WRITE setPrinterIndex NOTIFY changed)
    Q_PROPERTY(bool isReal READ hasRealPrinter NOTIFY changed)
    Q_PROPERTY(bool isOffline READ isOffline NOTIFY changed)
    Q_PROPERTY(bool hasOwnSettings READ hasOwnSettings NOTIFY changed)
    Q_PROPERTY(bool isCalibrated READ isCalibrated NOTIFY changed)
    Q_PROPERTY(QString resolution READ resolution NOTIFY changed) // the driver's own, if the profile sets it
    Q_PROPERTY(QString driverPaperName READ driverPaperName NOTIFY changed)
    Q_PROPERTY(int driverOrientation READ driverOrientation NOTIFY changed)
    Q_PROPERTY(QSizeF driverPaperMm READ driverPaperMm NOTIFY changed)
    Q_PROPERTY(QString paperProblem READ paperProblem NOTIFY changed)
    Q_PROPERTY(bool readingPaper READ isReadingPaper NOTIFY changed)
    Q_PROPERTY(PaperSheet sheet READ sheet NOTIFY changed)
    Q_PROPERTY(QVariantMap margins READ margins NOTIFY changed) // as typed, by side
    Q_PROPERTY(bool marginsValid READ marginsValid NOTIFY changed)
    Q_PROPERTY(bool saving MEMBER saving_ NOTIFY changed)
    Q_PROPERTY(bool testing MEMBER testing_ NOTIFY changed) // until the printer has the test page
    Q_PROPERTY(PrinterSettingsModel *settings READ settings NOTIFY settingsChanged) // while their dialog is open

public:
    // `photoAspect` is that of the template for which it was opened: width divided by height; 0 for none.
    PrinterProfileEditorModel(const PrintDesk &booth, const PrinterProfile &profile, double photoAspect = 0);

    QStringList printerNames() const;
    // Finds the entry by the profile's id, so the choice has no state of its own that could differ
    // from it.
    int printerIndex() const;
    // Ignores an index outside the list, such as the -1 of a box without a choice.
    void setPrinterIndex(int index);
    bool isOffline() const;
    int panels() const { return panelsPerPrint(printMode); }
    void setPanels(int panels);
    // Follows from printMode alone; there is no separate flag to keep in step.
    bool isPanorama() const { return panoramaMode(printMode) != nullptr; }
    bool isDs620() const { return isDs620Printer(printerId, printer()->name); }
    QSizeF panoramaMm() const { return isPanorama() ? panoramaMode(printMode)->mm : QSizeF(); }
    // True once a ticket from the driver's dialog is kept; calibration alone doesn't count.
    bool hasOwnSettings() const { return !ppdOverrides.value(reserved_option::ticket).isEmpty(); }
    bool isCalibrated() const { return ppdOverrides.contains(reserved_option::documentOptions); }
    QString resolution() const { return ppdOverrides.value("Resolution"); }
    QString driverPaperName() const { return driverPaper ? driverPaper->name : QString(); }
    // 0 as well while the driver's paper isn't known.
    int driverOrientation() const { return driverPaper ? driverPaper->orientation : 0; }
    QSizeF driverPaperMm() const {
        return driverPaper ? QSizeF(driverPaper->widthMm, driverPaper->heightMm) : QSizeF();
    }
    // Worked out anew at each reading from the current fields, so it can't be out of date.
    PaperSheet sheet() const { return sheetOf(*this, photoAspect_); }
    QVariantMap margins() const { return margins_; }
    bool marginsValid() const;
    bool isImporting() const { return icc_.isRunning(); }
    bool isReadingPaper() const { return paper_.isAsking(); }
    QString paperProblem() const { return paper_.problem(); }
    // Null while the dialog is closed.
    PrinterSettingsModel *settings() const { return settings_.get(); }

    Q_INVOKABLE static bool isMargin(const QString &text);
    Q_INVOKABLE void setMargin(const QString &side, const QString &text);
    // Does nothing if the profile doesn't follow the driver's paper or the printer is offline.
    Q_INVOKABLE void readPaper();
    Q_INVOKABLE void openSettings();
    // Also called after the driver's settings were accepted, not just on cancelling.
    Q_INVOKABLE void closeSettings();
    Q_INVOKABLE void followSystem(); // forgets the settings of its own
    Q_INVOKABLE void forgetCalibration();
    // A second file is ignored while one is being imported.
    Q_INVOKABLE void importIcc(const QString &path) { icc_.start(path); }
    Q_INVOKABLE void removeIcc();
    Q_INVOKABLE void save();
    Q_INVOKABLE void printTestPage();

signals:
    void changed();
    void settingsChanged();
    // Only after the list has taken the profile; the owner closes the editor on it.
    void saved();

private:
    struct Printer {
        QString id, name, label;
        bool isListed = true;
    };
    // Not null once the constructor has filled choices_.
    const Printer *printer() const;
    // Takes over what the driver's dialog returned, then closes it.
    void take(const DriverOffer &offer);
    // Leaves a panorama for standard 4x6 prints; an ordinary profile stays untouched.
    void printOrdinarily();
    // Writes the numbers over the typed texts, so use it only where the profile itself set the
    // margins.
    void showMargins();
    QString hindrance() const; // why it can't be saved; empty if it can
    // store() doesn't check this itself, so its callers must ask first.
    QCoro::Task<> store();     // what is shown, into the list
    QCoro::Task<> saveNow();
    QCoro::Task<> test();

    // A copy, but of references: the services must outlive the editor.
    const PrintDesk booth_;
    const double photoAspect_;
    // Filled once by the constructor, which is why the names are CONSTANT for the page.
    QList<Printer> choices_;
    // Texts by side, possibly invalid; the profile's own margins hold the numbers.
    QVariantMap margins_;
    PaperQuestion paper_;
    IccImport icc_;
    // Each keeps its own action from being started twice.
    bool saving_ = false, testing_ = false;
    std::unique_ptr<PrinterSettingsModel> settings_;
};
