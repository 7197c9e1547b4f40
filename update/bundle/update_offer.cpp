#include "update/bundle/update_offer.h"

#include "core/files/write_probe.h"
#include "core/locale/amount_text.h"
#include "core/locale/translation.h"
#include "core/paths/environment.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;
using enum EOnlineBundleStatus;

namespace {

constexpr qint64 largest_size = qint64(1) << 40; // so that sums are safe

constexpr struct {
    EUpdateFlavor flavor;
    QStringView word;
    QStringView name;
} flavor_table[] = {
    {EUpdateFlavor::update_new_version, u"version", translatable(u"Complete Software update")},
    {EUpdateFlavor::update_enginepack, u"engine", translatable(u"Engine update")},
    {EUpdateFlavor::update_langpack, u"lang", translatable(u"Language Pack update")},
};

// "1000", or "~1000" for about as much.
qint64 read_size(QStringView text, bool &is_approximate)
{
    if (text.startsWith(u'~')) {
        is_approximate = true;
        text = text.sliced(1);
    }
    return std::clamp<qint64>(text.toLongLong(), 0, largest_size);
}

// The keys of a component end in its number, those of the product in nothing.
TInstallItem read_item(const TpostParams &answer, const QString &suffix)
{
    const auto value = [&](QLatin1StringView key) { return answer.value(key + suffix); };
    TInstallItem item{
        .rr_version =
            qint32(answer.number("rr_version"_L1 + suffix).value_or(answer.value(u"rr_version"_s).toInt())),
        .id = value("id"_L1),
        .release_note = value("release_note"_L1),
        .file_name = value("file_name"_L1),
        .file_version = value("file_version"_L1),
        .file_hash = value("file_hash"_L1),
        .download_link = value("download_link"_L1),
        .target_path = TPath::ResolveEnvVarReferences(value("target_path"_L1), true),
        .pre_action = value("pre_action"_L1),
        .ok_action = value("ok_action"_L1),
        .ko_action = value("ko_action"_L1),
    };
    item.file_size = read_size(value("file_size"_L1), item.approx_size);
    item.target_size =
        read_size(value(suffix.isEmpty() ? "target_size"_L1 : "reqd_size"_L1), item.approx_size);
    return item;
}

void read_update(const TpostParams &answer, const QString &session, UpdateOffer &offer)
{
    QStringList names;
    TLogEvent available(LK_INFO, u"Update(s) are available:"_s);
    for (const auto &[flavor, word, name] : flavor_table) {
        if (!answer.value(u"update_flavor"_s).contains(word))
            continue;
        offer.flavors.insert(flavor);
        names += name.toString();
        available.AddLogText(names.last());
    }
    offer.remarks += available;

    const qint64 count = answer.number(u"dl_count"_s).value_or(-1);
    if (count < 0 || count > answer.count()) // each takes a line at least
        return;
    TInstallItem product = read_item(answer, {});
    product.id = session;
    offer.product.download_link = product.download_link;
    offer.product.release_notes = product.release_note;
    offer.components = {product};

    TLogEvent listed(LK_VERBOSE, u"%d component(s) can be updated."_s, count);
    for (qsizetype index = 0; index < names.size(); ++index)
        listed.AddLogText(u"#%d - %s"_s, index + 1, names[index]);
    offer.remarks += listed;

    qint64 to_fetch = 0;
    qint64 needed = 0;
    for (qint64 index = 0; index < count; ++index) {
        offer.components += read_item(answer, u"_%1"_s.arg(index));
        to_fetch += offer.components.last().file_size;
        needed += offer.components.last().target_size;
    }
    if (to_fetch + needed > 0)
        offer.remarks += TLogEvent(LK_VERBOSE, u"Download size: %s, Needed size: %s"_s,
                                   size_in_mb_text(to_fetch), size_in_mb_text(needed));
}

QList<TLogEvent> error_remarks(const TpostParams &answer)
{
    TLogEvent first(LK_ERROR, u"Online response error: No detail provided"_s);
    if (const std::optional<QString> info = answer.ReadStrParam(u"info"_s))
        first = TLogEvent(LK_ERROR, u"Online response error: Details to follow"_s).AddLogText(u"%s"_s, *info);
    return {first, TLogEvent(LK_ERROR, u"Online response error: a network condition occured"_s)};
}

// The new file takes its place by a rename, so the old one may be running or read-only. And no administrator
// makes a full disk larger.
bool is_closed_to_us(const QString &target)
{
    const ETouchResult result = TPath::Touch_file(QString(target + ".part"_L1));
    return result == ETouchResult::TOUCH_ACCESS_DENIED || result == ETouchResult::TOUCH_NEED_ELEVATION;
}

} // namespace

UpdateOffer read_offer(const TpostParams &answer, const QString &session)
{
    UpdateOffer offer{.product = {.category = answer.value(u"product_category"_s),
                                  .name = answer.value(u"product_name"_s),
                                  .version = answer.value(u"product_version"_s),
                                  .version_flavor = answer.value(u"product_flavor"_s)}};
    const QString status = answer.value(u"status"_s).toLower();
    if (status == "no_update"_L1) {
        offer.status = obs_uptodate;
        offer.remarks = {TLogEvent(LK_INFO, u"No update available"_s)};
    } else if (status == "have_update"_L1) {
        offer.status = obs_update_available;
        read_update(answer, session, offer);
    } else if (status == "error"_L1) {
        offer.remarks = error_remarks(answer);
    } else {
        offer.remarks = {TLogEvent(LK_ERROR, u"Online response error: unhandled response (%s)"_s, status)};
    }
    for (TLogEvent &remark : offer.remarks)
        remark.category = u"update_response"_s;
    return offer;
}

bool needs_elevation(const QList<TInstallItem> &components)
{
    return std::ranges::any_of(components.mid(1), [](const TInstallItem &component) {
        return component.ok_action.trimmed().startsWith("install"_L1, Qt::CaseInsensitive) ||
               (!component.download_link.isEmpty() && component.target_path.startsWith(u'/') &&
                is_closed_to_us(component.target_path));
    });
}

std::optional<TLogEvent> refusal_of(const QList<TInstallItem> &components)
{
    if (components.isEmpty())
        return TLogEvent(LK_ERROR, u"update error: The update has no components"_s);
    static const QRegularExpression sha1(uR"(\A[[:xdigit:]]{40}\z)"_s);
    for (const TInstallItem &component : components) {
        if (component.download_link.isEmpty())
            continue;
        // The signature covers the hash, and only the hash covers the file.
        if (!sha1.match(component.file_hash).hasMatch())
            return TLogEvent(LK_ERROR, u"update error: \"%s\" comes without a hash"_s,
                             component.download_link);
        if (!component.target_path.startsWith(u'/'))
            return TLogEvent(LK_ERROR, u"update error: \"%s\" comes without a place"_s,
                             component.download_link);
    }
    return std::nullopt;
}

qint64 download_size(const QList<TInstallItem> &components)
{
    qint64 size = 0;
    for (const TInstallItem &component : components)
        size += component.file_size;
    return size;
}

QString release_notes(const QList<TInstallItem> &components)
{
    QString html;
    for (const TInstallItem &component : components)
        if (const QString note = component.release_note.trimmed(); !note.isEmpty())
            html += "<p>"_L1 + note + "</p><br>"_L1;
    return html;
}
