#pragma once

#include "widgets/fields/scans/scanner.h"

#include <QLineEdit>
#include <QPointer>
#include <QTimer>

namespace frontend::start {

class Page;
class ProcedureList;

// Recognises scanned codes among the keys of the start dialog. The keys reach whatever has the focus, so what
// they did there is undone before a code takes effect.
class BarcodeEntry : public QObject
{
public:
    struct Commands {
        std::function<void()> start;
        std::function<void()> cancel;
        std::function<void(const QString &)> takeFileName;
        std::function<void()> leaveField;
        const Page *keepsPlainCodes = nullptr; // whose fields may be filled with the scanner
    };

    BarcodeEntry(QWidget &dialog, ProcedureList &procedures, Commands commands);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void noteClick(QLineEdit *field);
    void collect(const QKeyEvent &key);
    bool endsCode(const QKeyEvent &key) const;
    quint32 slowestCode() const; // the gap between keys up to which the last ones are a code
    void ProcessBarcode(const QString &scanned);
    void RemoveScannedText();
    void keepInField(const QString &code);

    QWidget &m_dialog;
    ProcedureList &m_procedures;
    Commands m_commands;
    widgets::ScannerKeys m_keys;
    QPointer<QWidget> m_focus;     // at the last key
    QPointer<QLineEdit> m_clicked; // the last one of the page's fields for codes
    QString m_clickedText;
    QTimer BarcodeTimer;

    // As they were before the code's first key
    QPointer<QLineEdit> m_field;
    QString m_fieldText;
    bool m_isClicked = false;  // a field for codes, and not changed since
    bool m_isForField = false; // which was clicked, empty, or wholly marked
    QString m_procedure;
};

} // namespace frontend::start
