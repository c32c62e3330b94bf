#pragma once

#include "widgets/fields/scans/scanner.h"

#include <QLineEdit>
#include <QPointer>
#include <QTimer>

namespace frontend::start {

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
        QWidget *keepsPlainCodes = nullptr; // a page whose fields may be filled with the scanner
    };

    BarcodeEntry(QWidget &dialog, ProcedureList &procedures, Commands commands);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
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
    QPointer<QWidget> m_focus; // at the last key
    QTimer BarcodeTimer;

    // As they were before the code's first key
    QPointer<QLineEdit> m_field;
    QString m_fieldText;
    bool m_isFieldFilled = false; // by the code alone: it was empty, or wholly marked
    QString m_procedure;
};

} // namespace frontend::start
