#pragma once

#include "widgets/views/table.h"

// The two tables of "Assign Auxiliary Inputs".
namespace engine::dialogs {

// Every input of the tester. Descriptions can be edited, and stay here until they are stored.
class AuxInputModel : public widgets::TableModel
{
public:
    static constexpr int descriptionColumn = 7;

    AuxInputModel();

    const QStringList &descriptions() const { return m_descriptions; }
    void ShowInUse();

private:
    static std::vector<widgets::Column> columnsOf(AuxInputModel *model);

    QStringList m_descriptions;
    std::vector<bool> m_inUse;
};

// The inputs of one channel; one empty row when it has none.
class ChannelAuxModel : public widgets::TableModel
{
public:
    ChannelAuxModel();

    void ShowChannelAux(int channel);
    std::optional<int> inputAt(int row) const;

private:
    static widgets::Column column(const ChannelAuxModel *model, const QString &title, const QString &widest,
                                  std::function<QString(int row, int input)> text);

    std::vector<int> m_inputs;
};

} // namespace engine::dialogs
