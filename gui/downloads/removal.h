#pragma once

#include "engine/item/video_downloader.h"
#include "gui/questions/notification_service.h"

// Takes a download out of the list, with its working files. A recording can't be had again, so where one that
// is not saved would go with them, the user is asked first.
void remove_download(TnotificationService &questions, Tvideo_downloader &item);
