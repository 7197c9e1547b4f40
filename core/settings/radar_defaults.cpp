#include "core/settings/radar_defaults.h"

using namespace Qt::StringLiterals;

QStringList radar_defaults::mime_types_excluded()
{
    return u"text/css text/javascript application/javascript image/png image/webp image/svg "
           u"image/x-icon image/vnd.microsoft.icon image/jpeg image/gif font/woff archive/zip "
           u"video/mp2t application/x-chrome-extension application/x-protobuf"_s.split(u' ');
}

QStringList radar_defaults::headers_removed()
{
    return u"If-None-Match If-Modified-Since If-Match If-Unmodified-Since If-Range sec-ch-ua"_s.split(u' ');
}

QStringList radar_defaults::files_excluded()
{
    return u"html php json js ts ico txt ttf mpd m3u8"_s.split(u' ');
}

// The pieces of a stream that is sent bit by bit; the list that names them is what can be downloaded.
QStringList radar_defaults::fragment_blacklist()
{
    return {uR"(https?://[^?#]+\.(?:ts|m4s|cmfv|cmfa|cmft)(?:[?#]|$))"_s,
            uR"(https://[^?#]+/(?:seg|segment|frag|fragment|chunk)[-_]?\d+[^/?#]*(?:[?#]|$))"_s,
            uR"(https://[^?#]+[-_]seg[-_]?\d+[^/?#]*(?:[?#]|$))"_s,
            uR"(https://[^?#]+/init(?:ialization)?(?:[-_][^/?#]*)?\.(?:mp4|m4v|m4a|webm)(?:[?#]|$))"_s,
            uR"(https://[^?#]+/media[-_][^/?#]*\d\.(?:aac|vtt)(?:[?#]|$))"_s,
            uR"(https://[^?#]+/QualityLevels\(\d+\)/Fragments\()"_s,
            uR"(https://[^?#]+/range/\d+-\d+)"_s,
            uR"(https://[^#]+[?&](?:range|bytes)=\d+-\d+)"_s,
            uR"(https://[^#]+[?&]bytestart=\d+)"_s,
            uR"(https://[^#]+[?&](?:seg|segment|frag|fragment|chunk)=\d+)"_s};
}

QStringList radar_defaults::ads_blacklist()
{
    return u"2mdn.net adcolony.com adform.net adnxs.com adroll.com adsafeprotected.com adsrvr.org "
           u"amazon-adsystem.com applovin.com bidswitch.net casalemedia.com chartboost.com "
           u"contextweb.com criteo.com criteo.net doubleclick.net exoclick.com fwmrm.net "
           u"googleadservices.com googlesyndication.com indexww.com innovid.com moatads.com openx.net "
           u"outbrain.com popads.net propellerads.com pubmatic.com rubiconproject.com serving-sys.com "
           u"sharethrough.com smartadserver.com spotxchange.com springserve.com stickyadstv.com "
           u"taboola.com teads.tv tremorhub.com tribalfusion.com vungle.com"_s.split(u' ');
}
