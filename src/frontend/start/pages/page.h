#pragma once

#include "controls/datetimepicker.h"
#include "frontend/start/history/historybox.h"
#include "frontend/start/history/historyfile.h"
#include "frontend/start/pages/chamberlist.h"
#include "frontend/start/rules/entries.h"
#include "widgets/fields/fieldchecks.h"
#include "widgets/fields/form.h"

namespace frontend::start {

// What is asked about a test below the procedure list: a form across the page, and two columns under it.
// By itself it is the empty page of a screen type that has none.
class Page : public QWidget
{
public:
    Page(const QString &name, QString historyFile, widgets::FieldChecks &checks);

    // At each opening of the dialog.
    virtual void reset();
    Result<void> StoreComboHistory() const;

    virtual void procedureChosen(const QString & /*description*/) {}
    void alignFieldsWith(widgets::Form *above) { widgets::Form::alignFields({above, m_top, m_left}); }
    ChamberList *chamberList() const { return m_chambers; } // null: the page has none

    virtual PageEntries entries() const { return {}; }
    // Of the data file; a name that is locked stays.
    virtual void setFileName(const QString &name);
    // Those for a name or a code.
    const std::vector<QWidget *> &codeFields() const { return m_codeFields; }
    // Leaves the page's initial data where the engine takes them for the data file.
    virtual void fillRecord() const {}

protected:
    using Check = std::function<Result<void>(const QString &text)>;
    static Check atMost(int characters);  // as the data file counts them
    static Check fitting(int characters); // into the record, where the field itself has no limit
    static Check shortName(int characters);
    static Check digits(int count);
    static void selectOnEntry(QLineEdit *field);

    virtual std::vector<HistorySection> history() const;
    QString historyPath() const;

    // The fields that these make are reset at each opening; the order of the lists is that of the history
    // file.
    QLineEdit *text(const QString &name, Check check = {});
    QLineEdit *selectedOnEntry(const QString &name, Check check, std::function<QString()> initial);
    QLineEdit *nameOrRandom(const QString &name);
    HistoryBox *list(const QString &name, const QString &heading, HistoryOrder order, Check check = {});
    HistoryBox *names(const QString &name, const QString &heading, HistoryOrder order, Check check = {});
    HistoryBox *numbers(const QString &name, const QString &heading);
    controls::DateTimePickerX *today(const QString &name);
    ChamberList *addChamberList(widgets::Form *form, const QString &name);
    template<typename Field>
    Field *forCodes(Field *field)
    {
        m_codeFields.push_back(field);
        return field;
    }
    // A framed form in the right column.
    widgets::Form *group(const QString &name);

    widgets::Form *const m_top = new widgets::Form;
    widgets::Form *const m_left = new widgets::Form;
    widgets::Form *const m_right = new widgets::Form;
    widgets::FieldChecks &m_checks;

private:
    QString m_historyFile;
    std::vector<std::pair<QString, HistoryBox *>> m_lists; // with their headings
    std::vector<std::function<void()>> m_resets;
    std::vector<QWidget *> m_codeFields;
    ChamberList *m_chambers = nullptr;
};

Entry<QString> entryOf(const QLineEdit *field);
// Without those that are hidden or locked.
std::vector<TypedNumber> numbersIn(std::initializer_list<std::pair<const QLineEdit *, Unit>> fields);

// The initial-data page of that screen type.
Page *makeDataPage(int screen, widgets::FieldChecks &checks);

} // namespace frontend::start
