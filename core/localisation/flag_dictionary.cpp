/*
 * Finds flag pictures by code, first among those installed with the system, then in a cache
 * folder, then from a store on the network. The dictionary keeps a state and a picture for each
 * code in lower case, and set() is the one place that changes them and tells listeners. start_load
 * goes from cache to download; a finished download is checked, written on a worker, and only then
 * reported as available. Until then svg_source gives an hourglass, and after a failure a broken
 * link.
 */
#include "core/localisation/flag_dictionary.h"

#include "core/files/file_content.h"
#include "core/net/file_downloader.h"
#include "core/net/services.h"
#include "core/tasks/worker.h"

#include <QDir>
#include <QRegularExpression>
#include <QStandardPaths>

using namespace Qt::StringLiterals;
using enum eFlagImageState;

namespace {

// 2 << 20 is 2,097,152 bytes, or 2 MiB. It bounds both the download and the reading of a cached
// file, so whatever was accepted from the store can be read back.
constexpr qint64 size_limit = 2 << 20;

// Codes enter paths and addresses.
bool is_code(const QString &code)
{
    // The whole code has to match: "zh-Hant" passes, while "", "../x" and "a/b" don't. \z also
    // refuses a line break at the end, which $ would let through.
    static const QRegularExpression form(uR"(\A[\w-]+\z)"_s);
    return code.contains(form);
}

QString cache_file(const QString &cache, const QString &code)
{
    // Both values go in with one call, so a "%1" or "%2" within the folder's name is left alone.
    // The code isn't checked here; callers do that first.
    return u"%1/%2.svg"_s.arg(cache, code);
}

QString placeholder(const QString &path)
{
    return uR"(<svg xmlns="http://www.w3.org/2000/svg" width="800" height="800" viewBox="0 0 24 24">)"
           uR"(<path d="%1" fill="none" stroke="gray" stroke-width="2"/></svg>)"_s.arg(path);
}

} // namespace

QString installed_flag_path(const QString &code)
{
    static const QHash<QString, QString> other_names = {{u""_s, u"_united_nations"_s},
                                                        {u"001"_s, u"_united_nations"_s},
                                                        {u"un"_s, u"_united_nations"_s},
                                                        {u"029"_s, u"ag"_s},
                                                        {u"419"_s, u"mx"_s},
                                                        {u"basque"_s, u"_basque"_s},
                                                        {u"earth"_s, u"_earth_pernefeldt"_s}};
    // A code without another name stands for itself: "FR" becomes "fr", and "419" becomes "mx".
    // The check comes after this step, because the empty code is valid only through its entry in
    // the table.
    const QString name = other_names.value(code.toLower(), code.toLower());
    if (!is_code(name))
        return {};
    // A session's own list of data folders may leave out the one that packages use.
    const QString file = u"iso-flags-svg/country-4x3/%1.svg"_s.arg(name);
    const QString packaged = "/usr/share/"_L1 + file;
    return QFile::exists(packaged) ? packaged
                                   : QStandardPaths::locate(QStandardPaths::GenericDataLocation, file);
}

QString flag_cache_folder()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + "/ZEM/country_flags"_L1;
}

std::optional<QString> cached_flag(const QString &cache, const QString &code)
{
    if (cache.isEmpty() || !is_code(code))
        return {};
    const std::optional<QString> svg = TFile::ReadAllText(cache_file(cache, code.toLower()), {}, size_limit);
    // A file without "<svg" counts as no flag, which lets start_load fetch it anew.
    return svg && svg->contains("<svg"_L1) ? svg : std::nullopt;
}

TFlagImageDictionary::TFlagImageDictionary(QUrl store, QString cache)
    : store_(std::move(store)), cache_(std::move(cache))
{
}

QString TFlagImageDictionary::svg_source(const QString &code) const
{
    // An unknown code gives a default entry, undefined and with an empty picture, and isn't added
    // to the table.
    const TFlagImage flag = flags_.value(code.toLower());
    if (flag.state == fetching)
        return placeholder(u"M6 3h12L6 21h12z"_s); // an hourglass
    if (flag.state == unavailable)
        return placeholder(u"M10 8H7a4 4 0 0 0 0 8h3M14 8h3a4 4 0 0 1 0 8h-3M14 4l-4 16"_s); // a broken link
    return flag.svg;
}

bool TFlagImageDictionary::load_from_cache(const QString &code)
{
    // A miss leaves the state as it was and sends no signal; the caller decides what follows.
    const std::optional<QString> svg = cached_flag(cache_, code);
    if (svg)
        set(code.toLower(), {available, *svg});
    return svg.has_value();
}

void TFlagImageDictionary::start_load(const QString &any_case)
{
    const QString code = any_case.toLower();
    // A second request during a download does nothing. A flag that was unavailable is tried again.
    if (state(code) == fetching || load_from_cache(code))
        return;
    if (store_.isEmpty() || !is_code(code))
        return set(code, {unavailable});

    QFile::remove(cache_file(cache_, code)); // whatever is there is no picture
    auto *download = new TFileDownloader(network_ ? *network_ : network_.emplace());
    download->setParent(&*network_);
    // With this as context, the connection ends when the dictionary does. deleteLater waits for
    // the event loop, so the data can still be read further down.
    connect(download, &TFileDownloader::OnDownloadEnd, this, [this, download, code](bool success) {
        download->deleteLater();
        if (!success || !download->DataStream().contains("<svg"))
            return set(code, {unavailable});
        // Runs on a worker, so it holds copies and touches neither the dictionary nor the
        // download.
        const auto store = [folder = cache_, file = cache_file(cache_, code), svg = download->DataStream()] {
            return QDir().mkpath(folder) && TFile::WriteBytes(file, svg);
        };
        // Where the cache can't be written, the flag lasts for this run.
        run_on_worker(this, store, [this, code, svg = QString::fromUtf8(download->DataStream())](bool) {
            set(code, {available, svg});
        });
    });
    const bool is_started = download->DownloadToStream(service_url(store_, u"/i/flags/%1.svg"_s.arg(code)),
                                                       {.size_limit = size_limit});
    set(code, {is_started ? fetching : unavailable});
}

void TFlagImageDictionary::set(const QString &code, const TFlagImage &flag)
{
    // Stored before the signal, so that a listener asking svg_source at once gets the new picture.
    flags_.insert(code, flag);
    emit OnCountryFlagNotify(code);
}
