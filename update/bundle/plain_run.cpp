#include "update/bundle/plain_run.h"

#include "update/bundle/update_offer.h"

using namespace Qt::StringLiterals;
using enum EOnlineBundleStatus;

PlainRun::PlainRun(const QList<TInstallItem> &components, const Means &means, const ObjectLog &log,
                   const Report &report)
    : components_(components),
      silence_(means.silence),
      log_(log),
      report_(report),
      script_(means.host, means.installer, log),
      download_(means.network)
{
    progress_.data_size_total = download_size(components);
    connect(&download_, &ComponentDownload::progress, this, &PlainRun::take_progress);
    connect(&download_, &ComponentDownload::ended, this, &PlainRun::take_download);
}

void PlainRun::cancel()
{
    is_cancelled_ = true;
    download_.cancel();
}

void PlainRun::prepare(qsizetype index)
{
    if (is_cancelled_)
        return end(false);
    if (index == components_.size()) {
        report_(obs_downloading);
        return download(0);
    }
    progress_.file_index = index;
    script_.run(components_[index].pre_action, components_[index], [this, index](bool success) {
        if (success)
            return prepare(index + 1);
        log_.AddLog(LK_ERROR, u"Preparation action failed: \"%s\""_s, components_[index].pre_action);
        end(false);
    });
}

void PlainRun::download(qsizetype index)
{
    while (index < components_.size() && components_[index].download_link.isEmpty())
        ++index;
    if (is_cancelled_ || index == components_.size())
        return end_downloads(!is_cancelled_);
    progress_.file_index = index;
    take_progress(0, components_[index].file_size);
    download_.start(components_[index], components_.first().id, silence_);
}

void PlainRun::take_progress(qint64 received, qint64 size)
{
    components_[progress_.file_index].file_size = size;
    progress_.recv_data_current = received;
    progress_.data_size_current = size;
    progress_.recv_data_total = downloaded_so_far_ + received;
    progress_.data_size_total = download_size(components_);
}

void PlainRun::take_download(const std::optional<TLogEvent> &failure)
{
    if (failure) {
        if (!is_cancelled_)
            log_.AddLog(*failure);
        return end_downloads(false);
    }
    downloaded_so_far_ += progress_.data_size_current;
    download(progress_.file_index + 1);
}

void PlainRun::end_downloads(bool success)
{
    has_all_files_ = success;
    report_(obs_postupdating);
    complete(components_.size() - 1);
}

void PlainRun::complete(qsizetype index)
{
    if (index < 0 || is_cancelled_)
        return end(index < 0 && has_all_files_);
    progress_.file_index = index;
    const TInstallItem &component = components_[index];
    const QString script = has_all_files_ ? component.ok_action : component.ko_action;
    script_.run(script, component, [this, index, script](bool success) {
        if (!success && has_all_files_) {
            log_.AddLog(LK_WARNING, u"Failed post installation action \"%s\""_s, script);
            return end(false);
        }
        if (!success)
            log_.AddLog(LK_WARNING, u"Failed cleanup action \"%s\""_s, script);
        complete(index - 1);
    });
}

void PlainRun::end(bool success)
{
    if (success)
        log_.AddLog(LK_INFO, u"Update success."_s);
    else if (is_cancelled_)
        log_.AddLog(LK_WARNING, u"Update cancelled by user."_s);
    report_(!success                   ? obs_updating_failed
            : script_.wants_shutdown() ? obs_updating_shutdown
                                       : obs_updating_success);
}
