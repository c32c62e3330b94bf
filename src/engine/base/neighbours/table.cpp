/*
 * Keeps the function tables of all rooms in one tuple behind one Unit, and hands each out by
 * reference. An assignment through such a reference replaces the default for every later caller.
 */
#include "engine/base/neighbours/table.h"

#include "engine/base/neighbours/batteries.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/neighbours/link.h"
#include "engine/base/neighbours/remote.h"
#include "engine/base/neighbours/start.h"
#include "engine/base/neighbours/watchdogs.h"

#include <tuple>

namespace engine::neighbours {
namespace {

// std::get picks the entry by its type, so each struct may stand here only once; a second one
// would not compile.
constinit UnitOf<std::tuple<Link, Start, Exec, Watchdogs, Devices, Batteries, Instruments, Remote, Dialogs>>
    table;

} // namespace

Unit &tableUnit()
{
    return table;
}

Link &link()
{
    return std::get<Link>(*table);
}

Start &start()
{
    return std::get<Start>(*table);
}

Exec &exec()
{
    return std::get<Exec>(*table);
}

Watchdogs &watchdogs()
{
    return std::get<Watchdogs>(*table);
}

Devices &devices()
{
    return std::get<Devices>(*table);
}

Batteries &batteries()
{
    return std::get<Batteries>(*table);
}

Instruments &instruments()
{
    return std::get<Instruments>(*table);
}

Remote &remote()
{
    return std::get<Remote>(*table);
}

Dialogs &dialogs()
{
    return std::get<Dialogs>(*table);
}

} // namespace engine::neighbours
