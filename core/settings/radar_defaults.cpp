/*
 * Hands out the built-in exclusion lists, each as a new QStringList that the caller may change.
 * The functions share no state and need no order. Four of them split one long literal at single
 * spaces; the patterns are listed one by one as raw strings, in which a backslash stands for
 * itself.
 */
#include "core/settings/radar_defaults.h"

using namespace Qt::StringLiterals;

QStringList radar_defaults::mime_types_excluded()
{
    // The pieces are one literal before the split, so each but the last has to end in a space:
    // without it image/svg and image/x-icon would become one entry. A second space would add an
    // empty entry, since split() keeps empty parts. Types stand in their short form, image/svg
    // without +xml.
    return u"text/css text/javascript application/javascript image/png image/webp image/svg "
           u"image/x-icon image/vnd.microsoft.icon image/jpeg image/gif font/woff archive/zip "
           u"video/mp2t application/x-chrome-extension application/x-protobuf "
           // What a browser downloads by itself, in the words of servers.
           u"application/zip application/x-zip application/gzip application/x-gzip application/x-tar "
           u"application/x-gtar application/x-compressed application/x-bzip application/x-xz "
           u"application/zstd "
           u"application/x-7z application/vnd.rar application/x-rar application/x-iso9660 "
           u"application/x-apple-diskimage application/pdf application/epub application/java-archive "
           u"application/vnd.android.package-archive application/vnd.debian.binary-package "
           u"application/x-debian-package application/x-rpm application/x-redhat-package-manager "
           u"application/vnd.microsoft.portable-executable application/x-msdownload "
           u"application/x-msdos-program application/x-ms-dos-executable application/x-msi "
           u"application/x-executable application/vnd.appimage application/x-cd-image "
           u"application/x-raw-disk-image application/vnd.efi"_s.split(u' ');
}

QStringList radar_defaults::headers_removed()
{
    // With the conditional headers a server may answer 304 or 412 without the content, or, for
    // If-Range, choose between a part and the whole. HTTP ignores the case of header names and
    // this list mixes cases, so compare them without regard to case.
    return u"If-None-Match If-Modified-Since If-Match If-Unmodified-Since If-Range sec-ch-ua"_s.split(u' ');
}

QStringList radar_defaults::files_excluded()
{
    // Extensions in small letters, without the dot. mpd and m3u8 are the playlists of streams, and
    // ts is also an ending in fragment_blacklist.
    return u"html php json js ts ico txt ttf mpd m3u8"_s.split(u' ');
}

// The pieces of a stream that is sent bit by bit; the list that names them is what can be downloaded.
QStringList radar_defaults::fragment_blacklist()
{
    // [^?#]+ keeps a match within the path, and (?:[?#]|$) asks for its end there: "/a.ts?x=1"
    // fits, "/a.tsx" does not. A segment needs its number: "/seg-12.m4s" and "/chunk_3" fit,
    // "/segments/list" does not. Where a query is searched, [?&] stands before the key, so
    // "?range=0-999" fits and "?xrange=0-999" does not.
    return {uR"(https?://[^?#]+\.(?:ts|m4s|cmfv|cmfa|cmft)(?:[?#]|$))"_s,
            uR"(https://[^?#]+/(?:seg|segment|frag|fragment|chunk)[-_]?\d+[^/?#]*(?:[?#]|$))"_s,
            uR"(https://[^?#]+[-_]seg[-_]?\d+[^/?#]*(?:[?#]|$))"_s,
            uR"(https://[^?#]+/init(?:ialization)?(?:[-_][^/?#]*)?\.(?:mp4|m4v|m4a|webm)(?:[?#]|$))"_s,
            uR"(https://[^?#]+/media[-_][^/?#]*\d\.(?:aac|vtt)(?:[?#]|$))"_s,
            uR"(https://[^?#]+/QualityLevels\(\d+\)/Fragments\()"_s, uR"(https://[^?#]+/range/\d+-\d+)"_s,
            // Vimeo's ranges lead to the whole file.
            uR"(https://(?![^/]+\.vimeocdn\.com/)[^#]+[?&](?:range|bytes)=\d+-\d+)"_s,
            uR"(https://[^#]+[?&]bytestart=\d+)"_s,
            uR"(https://[^#]+[?&](?:seg|segment|frag|fragment|chunk)=\d+)"_s,
            uR"(https://[^/]+\.googlevideo\.com/)"_s};
}

QStringList radar_defaults::ads_blacklist()
{
    // Hosts come first, in alphabetical order, then the entries with a path, which spare the rest
    // of their host. A closing slash matters: "google.com/ads/" is no part of
    // "google.com/adsense".
    return u"2mdn.net 33across.com 360yield.com 3lift.com adcolony.com adform.net adfox.ru adition.com "
           u"adkernel.com admanmedia.com admixer.net adnium.com adnxs.com adocean.pl adotmob.com "
           u"adpushup.com adriver.ru adroll.com ads-twitter.com ads.linkedin.com ads.tiktok.com "
           u"ads.yahoo.com adsafeprotected.com adscale.de adservice.google.com adskeeper.com adsrvr.org "
           u"adsterra.com adswizz.com adtelligent.com adthrive.com adtng.com adtrafficquality.google "
           u"advertising.com adyoulike.com amazon-adsystem.com an.yandex.ru aniview.com applovin.com "
           u"atdmt.com beachfront.com bfmio.com bidr.io bidswitch.net brealtime.com buysellads.com "
           u"casalemedia.com celtra.com chartboost.com contextweb.com cootlogix.com criteo.com criteo.net "
           u"crwdcntrl.net dartsearch.net demdex.net districtm.io dotomi.com doubleclick.net "
           u"doubleverify.com dvtps.com emxdgt.com everesttech.net exoclick.com exosrv.com "
           u"extremereach.io eyeota.net flashtalking.com freewheel.tv fwmrm.net googleadservices.com "
           u"googlesyndication.com googletagservices.com gumgum.com hilltopads.net imasdk.googleapis.com "
           u"improvedigital.com imrworldwide.com indexww.com inmobi.com innity.com innovid.com jivox.com "
           u"juicyads.com kargo.com lijit.com lkqd.net loopme.me magnite.com magsrv.com mathtag.com "
           u"mediavine.com mgid.com moatads.com mopub.com nativo.com onetag-sys.com openx.net "
           u"outbrain.com popads.net popcash.net primis.tech propellerads.com pubmatic.com quantserve.com "
           u"realsrv.com revcontent.com revjet.com rlcdn.com rubiconproject.com sascdn.com "
           u"scorecardresearch.com seedtag.com serving-sys.com sharethrough.com simpli.fi sizmek.com "
           u"smaato.net smartadserver.com smartclip.net sonobi.com sovrn.com spotx.tv spotxchange.com "
           u"springserve.com stackadapt.com stickyadstv.com taboola.com teads.tv telaria.com "
           u"trafficfactory.biz trafficjunky.com trafficjunky.net trafficstars.com tremorhub.com "
           u"tribalfusion.com triplelift.com tsyndicate.com tubemogul.com undertone.com "
           u"unityads.unity3d.com unrulymedia.com vdo.ai videoplaza.tv vidoomy.com viralize.tv vungle.com "
           u"yieldlab.net yieldmo.com yieldoptimizer.com zemanta.com bing.com/api/v1/mediation/ "
           u"facebook.com/audiencenetwork/ google.com/ads/ google.com/pagead/ yandex.ru/ads/ "
           u"youtube.com/api/stats/ads youtube.com/pagead/ youtube.com/ptracking"_s.split(u' ');
}
