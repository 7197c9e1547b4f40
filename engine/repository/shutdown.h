#pragma once

#include "engine/repository/download_repo.h"

// The end of the program: stops the outside programs, delivers what is being recorded, and waits for both,
// though not for ever.
void shut_down(TDownloadRepo &repo, bool remove_finished);
