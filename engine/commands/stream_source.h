#pragma once

#include "engine/model/media_information.h"
#include "engine/model/progress_bloc.h"

// How a page's live stream is recorded.
struct LiveCheck {
    bool is_live = false;
    bool by_ffmpeg = false;     // else yt-dlp does it: it is no stream of the web
    bool direct_ffmpeg = false; // else yt-dlp is asked first, for addresses and cookies that hold now
};
LiveCheck check_live(const Tydl_meta_information &information, const TProgressBloc &progress,
                     const TCredential &credential);

// In it ffmpeg tells the number of the input that it asks for, as the tracks of DASH share one address.
inline constexpr char dash_input_field[] = "relay-input";

// What ffmpeg fetches: a live stream, one that yt-dlp can't fetch by itself, or a subtitle in pieces.
struct StreamSource {
    QString url = {};
    QString headers = {};            // lines
    QString language = {};           // of its sound, as files have it
    int dash_track = -1;             // its number, where the address is that of a DASH manifest
    bool has_clock_of_first = false; // it is a later input from the same manifest
    // Only for a copy:
    bool is_in_pieces = false;
    QStringList section = {}; // ffmpeg's options for the part that the page means
    QStringList options = {}; // those that yt-dlp knows the site to need
};

// As the page's document has them; for direct_ffmpeg.
QList<StreamSource> live_sources(const Tydl_meta_information &information, const TProgressBloc &progress);
// As yt-dlp prints them for source_arguments(). None where one of them is no address of the web.
QList<StreamSource> read_sources(const QByteArray &document);
