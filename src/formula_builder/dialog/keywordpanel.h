#pragma once

#include "formula_builder/language/vocabulary.h"

#include <QGroupBox>

class QComboBox;
class QGridLayout;
class QLineEdit;

namespace formulas {

// The four lists of words, each with the button that adds its word to the formula.
class KeywordPanel : public QGroupBox
{
    Q_OBJECT

public:
    KeywordPanel(const Tester &tester, QLineEdit *formula);

    QString functionHint() const { return m_lists.front().hint(); }
    void setAddingEnabled(bool enabled);

Q_SIGNALS:
    void hintChanged(const QString &hint);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    struct List {
        TDataList words;
        QString prompt; // the hint while nothing is chosen
        QComboBox *combo;

        Keyword chosen() const;
        QString hint() const;
    };

    void addList(const QString &name, const QString &caption, TDataList words, const QString &prompt,
                 void (KeywordPanel::*add)(const Keyword &));
    void addFunction(const Keyword &function);
    void addWord(const Keyword &word);

    QLineEdit *m_formula;
    QGridLayout *m_grid;
    std::vector<List> m_lists;
};

} // namespace formulas
