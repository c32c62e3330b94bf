#pragma once

#include "engine/base/unit.h"

#include <QString>

#include <deque>
#include <map>

// Serves the boards that answer from their boot loader, one at a time.
namespace engine::devices::smb4 {

struct LoaderLog {
    struct Row {
        int board = 0;
        QString action, response;
    };

    std::deque<Row> rows;
    int board = -1; // the last one that was served
    int state = 0;
};

Unit &loaderUnit();

// Every 100 ms. A board whose download has ended goes back to the link.
void serveBootLoaders();
int BoardDownloading(); // -1 while there is none
// By board, each with its number in this run of the program.
std::map<int, int> downloadsUnderWay();
void closeLoader();

} // namespace engine::devices::smb4
