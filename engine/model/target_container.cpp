#include "engine/model/target_container.h"

using namespace Qt::StringLiterals;

QStringList possible_extensions(etarget_container container)
{
    switch (container) {
    case tgc_remux:
        return {u"mkv"_s, u"webm"_s, u"mp4"_s, u"mov"_s};
    case tgc_mp4:
        return {u"mp4"_s};
    case tgc_mov:
        return {u"mov"_s};
    case tgc_mp3:
        return {u"mp3"_s};
    default:
        return {u"mkv"_s, u"webm"_s};
    }
}
