#pragma once

#include "widgets/fields/lettersearch.h"

#include <QComboBox>

namespace widgets {

// A list that can be typed over, open or closed: see LetterSearch. What fits none of its entries changes
// nothing. Whoever leaves the list behind such a text is told so, and a button that was to act doesn't; those
// that cancel or stop something do.
class ChoiceList : public QComboBox
{
    Q_OBJECT

public:
    explicit ChoiceList(const QString &name = {}, LetterSearch::Place place = LetterSearch::List);

    // For a list that acts as soon as an entry is chosen.
    void setOpenedByKeys() { m_isOpenedByKeys = true; }

    // Where nobody has a scanner, what is typed very fast is no code.
    void setNeverScanned() { m_mayBeScanned = false; }

    // For who is about to store the entry: false, once the user is told, while what is typed fits nothing.
    bool mayBeTaken() { return !m_isMissed || !refuse(this); }

    // Where a password may be typed, no message repeats what the list lacks.
    void setUnquoted() { m_isQuoted = false; }

    // What has been typed so far: for a window that the keys were meant for.
    void forget();

    void showPopup() override;

protected:
    bool isTypedOver() const { return !m_letters.text().isEmpty() && !m_wasOpen; }
    bool isMissed() const { return m_isMissed; }
    void keyPressEvent(QKeyEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    bool eventFilter(QObject *receiver, QEvent *event) override; // of all events, while a text fits nothing

private:
    QStringList entries() const;
    void search(bool beginsAnew);
    void tell();
    void leave(Qt::FocusReason reason);
    bool takePress(QObject *receiver, const QMouseEvent &press);
    bool refuse(const QObject *command);

    LetterSearch m_letters;
    int m_kept = -1;         // the entry before it was typed over
    int m_typed = -1;        // the one that typing has led to
    bool m_isMissed = false; // what is typed fits nothing
    bool m_isClickedAway = false;
    // Until another program's window closed it. Nothing is chosen yet of what was typed there.
    bool m_wasOpen = false;
    bool m_isOpenedByKeys = false;
    bool m_mayBeScanned = true;
    bool m_isQuoted = true;
    const QObject *m_searchedView = nullptr;
};

} // namespace widgets
