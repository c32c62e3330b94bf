#pragma once

#include "frontend/start/rules/burst.h"
#include "widgets/fields/scans/scanner.h"

#include <QLineEdit>
#include <QPointer>
#include <QTimer>

namespace frontend::start {

class Page;
class ProcedureList;
struct Label;

// Recognises scanned codes among the keys of the start dialog. The keys reach whatever has the focus, so what
// they did there is undone before a code takes effect. Over a remote desktop typed keys come as fast as a
// scanner's: there the text has to tell.
class BarcodeEntry : public QObject
{
public:
    struct Commands {
        std::function<void()> start;
        std::function<void()> cancel;
        // False for one that was refused, whose field has the keyboard then.
        std::function<bool(const QString &)> takeFileName;
        std::function<bool()> passes; // what stands in the field with the focus
        const Page *page = nullptr;
        bool numbersBeginEmpty = false; // elsewhere one that nobody has cleared awaits none
    };

    BarcodeEntry(QWidget &dialog, ProcedureList &procedures, Commands commands);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    enum class Taken { Nothing, Code, FileName, Label };

    bool takeBeforeClick(QWidget &clicked);
    void noteClick(QLineEdit *field);
    bool take(const QKeyEvent &key);
    bool takeEnter(const QKeyEvent &enter);
    Taken takeShortCode(const QKeyEvent &enter);
    void collect(const QKeyEvent &key);
    KeyPress present() const;
    void leaveDialog();

    // By m_keys; without a number that was typed right before a code.
    Burst collected() const;
    Burst::Field fieldWithFocus() const;
    bool isScanned() const;                        // by their speed
    quint32 slowestCode(const Burst &burst) const; // the gap between keys up to which they are a code
    // What has been scanned or typed so far, before the dialog changes.
    Taken finish();
    Taken ProcessBarcode(const Burst &burst);
    Taken takeLabel(const Burst &burst, const Label &label);
    void carryOut(const QString &label);
    Taken use(const QString &code);
    void RemoveScannedText(const Burst &burst);
    void keepInField(const Burst &burst);

    bool isForCodes(const QWidget &widget) const;
    bool isTyped(const Burst &burst) const;

    QWidget &m_dialog;
    ProcedureList &m_procedures;
    Commands m_commands;
    widgets::ScannerKeys m_keys;
    QList<KeyPress> m_presses;     // at least those of m_keys
    QPointer<QWidget> m_focus;     // at the last key
    QPointer<QLineEdit> m_field;   // in it
    QPointer<QLineEdit> m_clicked; // the last one of the page's fields for codes
    QString m_clickedText;
    QTimer BarcodeTimer;
    quint32 m_lastKey = 0;              // by the window system's clock
    std::optional<quint32> m_lastEnter; // of a code
    bool m_isAtOnce = false;            // the last key came with the one before it, and stays
    bool m_isBehindNotice = false;      // of the desktop, which came in the middle of a text
    QString m_lastText;                 // that came at once into a field for text, and stays there
};

} // namespace frontend::start
