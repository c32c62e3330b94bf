#pragma once

#include <QtGlobal>

#include <map>

// Boards that were reset get their firmware one after the other, which takes minutes for a whole tester.
// Whoever gives them a time to come back leaves these set-ups out of it. That of each board counts once: one
// that is reset again and again must not let cells start hours later, with nobody near.
namespace engine::link {

class SetUpTime
{
public:
    bool isNow(); // to be asked now and then

private:
    std::map<int, int> m_firstSetUps; // of each board
};

// How long a test that is to go on by itself waits for its auxiliary and smart-battery boards.
inline constexpr quint64 otherBoardsMs = 60'000;

class Patience
{
public:
    explicit Patience(quint64 ms);

    bool isOver(); // to be asked now and then

private:
    SetUpTime m_setUpTime;
    quint64 m_leftMs, m_askedAtMs;
};

} // namespace engine::link
