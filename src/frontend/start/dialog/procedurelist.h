#pragma once

#include "widgets/fields/form.h"
#include "widgets/fields/lettersearch.h"

#include <QTimer>

class QTableView;

namespace frontend::start {

class ProcedureModel;

// The procedures and regimes to choose from, by click, first letter or typed name, and the chosen one.
class ProcedureList : public QWidget
{
    Q_OBJECT

public:
    ProcedureList();

    // With none of them chosen.
    void setNames(const QStringList &names);
    // Only choose() changes a locked list.
    void setLocked(bool locked);
    bool isLocked() const { return m_locked || !isEnabled(); }

    // Whatever its letter case; false when the list lacks it.
    bool choose(const QString &name);
    void chooseNone();
    QString chosen() const;
    // As Enter does, where a name has been typed since the last choice. False when there is no such
    // procedure.
    bool takeTypedName();
    bool lists(const QString &name) const;
    // Whether a listed name begins with the keys, or with what was typed before them too. Such keys are no
    // scanned code, however fast they come.
    bool isSought(const QString &keys) const;
    // At once, for letters that may still turn out to be a scanner's.
    void finishSearch();
    widgets::Form *form() const { return m_form; }

Q_SIGNALS:
    void rowChosen(const QString &description); // also when it was the chosen one before
    void chosenChanged(const QString &name);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void chooseRow(int row);
    bool chooseTypedName();
    void searchTypedLetters();
    void search();
    void unmark();

    ProcedureModel *m_model;
    QTableView *ProcGrid;
    QLineEdit *ManProcNameEdit;
    QLineEdit *SysIDEdit;
    QLineEdit *ProcEdit;
    QWidget *m_manualEntry;
    widgets::Form *const m_form = new widgets::Form;
    QString m_typedAtChoice; // the procedure may have been scanned, so that this is no name of it
    widgets::LetterSearch m_letters;
    QTimer m_letterTimer;
    bool m_isSearching = false; // for what has been typed
    bool m_locked = false;
};

} // namespace frontend::start
