#pragma once

#include "viewer/core/search/filter.h"
#include "viewer/windows/dialogs/choicedialog.h"
#include "viewer/windows/dialogs/valueeditor.h"

class QCheckBox;
class QRadioButton;

namespace viewer {

// Keeps its entries between openings, also after Cancel.
class TFilterForm : public ChoiceDialog
{
public:
    // Filter files lie in `folder`.
    TFilterForm(const TFilters &filters, const QString &folder, QWidget *parent);

    Ending ask(TFilters &filters); // which change only by OK

private:
    struct Condition {
        QComboBox *field, *op, *modes;
        ValueEditor *value;
    };
    struct Join {
        QRadioButton *byOr, *byAnd;
        QCheckBox *closer; // it binds closer than the other
    };

    QWidget *makeCondition(int index);
    QWidget *makeJoin(int index, const QString &hint);
    void followField(const Condition &condition);
    void clear(int index);
    void display(const TFilters &filters);
    bool checkTimes() const; // tells what is none
    TFilters StoreFilters() const;
    TFilters withListedModes(TFilters filters) const;
    void ImportBtnClick();
    void ExportBtnClick();

    const QString m_folder;
    QString FilterFName; // without its extension
    std::array<Condition, 3> m_conditions{};
    std::array<Join, 2> m_joins{};
    QCheckBox *SaveFiltersCheckBox;
};

} // namespace viewer
