#pragma once

#include "engine/repository/download_repo.h"

// The end of the program: stops the outside programs and waits until they are gone, though not for ever.
void shut_down(TDownloadRepo &repo, bool remove_finished);
