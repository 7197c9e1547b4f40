#pragma once

#include "engine/item/stored_item.h"

#include <chrono>

// What a playlist needs of a title beside its record. A title is a download like any other; Tvideo_downloader
// tells what these do.
class PlaylistTitle : public StoredItem {
    Q_OBJECT

public:
    using StoredItem::StoredItem;
    using Stopped = std::function<void(eydl_stop_result)>;

    virtual void take_choices(const TProgressBloc &playlist) = 0;
    virtual bool set_working_folder(const QString &value) = 0;
    virtual bool start_get_infos(bool forced) = 0;
    virtual bool start_download() = 0;
    virtual bool stop_async(std::chrono::milliseconds kill_timeout, const Stopped &done) = 0;
    virtual bool reset_error_state(bool restart, bool remove_subs) = 0;
    virtual bool delete_item(bool delete_workfiles, bool delete_final) = 0;

signals:
    void OnYdlOperation(eydl_state state);
    void OnYdlUserWantedChange(bool value);
    void removed(); // forget the item now
};
