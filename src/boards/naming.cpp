#include "boards/naming.h"

namespace boards {

QString boardWithAddress(int board)
{
    return QString("Board %1 (address %2)").arg(board + 1).arg(board);
}

} // namespace boards
