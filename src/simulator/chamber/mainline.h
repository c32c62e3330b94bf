#pragma once

#include "simulator/chamber/chamberunit.h"

#include <map>

namespace simulator {

// Chambers of one type on a common line, each of which hears all requests and answers its own.
class MainLine : public ChamberUnit
{
public:
    // The numbers of those that are switched on.
    MainLine(int type, const std::vector<int> &numbers);

    QByteArray answer(QByteArrayView bytes) override;
    // How the air is in a chamber, and whether it runs.
    Climate &climateOf(int number) { return m_chambers.at(number)->climate; }
    // For what only one type has.
    template<std::derived_from<ChamberUnit> Unit>
    Unit &chamber(int number)
    {
        return dynamic_cast<Unit &>(*m_chambers.at(number));
    }
    void add(int number);
    void remove(int number) { m_chambers.erase(number); }

private:
    int m_type;
    std::map<int, std::unique_ptr<ChamberUnit>> m_chambers;
};

} // namespace simulator
