#pragma once

#include "core/os/process/run_app.h"
#include "core/paths/path_search.h"

#include <QRegularExpression>

#include <functional>
#include <optional>

template <class T>
class QFuture;

enum class EBinaryCheckResult {
    bcr_untested,
    bcr_not_found, // gone before its turn
    bcr_cant_run,
    bcr_found_too_old,
    bcr_found_too_new,
    bcr_found,
};

// A file that may be the program.
struct TBinaryEntry {
    QString fq_path;
    QString version;
    EBinaryCheckResult check_result = EBinaryCheckResult::bcr_untested;
    QString problem = {}; // in the program's own words
};

// The time of a file as a version: "2024.03.09.615", with the minute of the day at the end.
QString date_version(const QString &path);

// An outside program that we need: where it is, and which version.
class TBinary : public QObject {
    Q_OBJECT

public:
    explicit TBinary(const QString &name);

    // Where to look, in this order; first for the name, then for each alternative.
    void add_search(Tknown_folder folder, const QStringList &subpathes = {});
    void add_alt_binary(const QString &name);
    const QList<TKnownFolderWithSubPathes> &Search_pathes() const { return search_pathes_; }
    QString bin_name() const { return file_names_.first(); }
    QStringList alt_names() const { return file_names_.sliced(1); }

    // The option by which the program tells its version. Without one it isn't asked, and has its
    // date_version().
    void set_version_cmdline(const QString &option) { version_cmdline_ = option; }
    // Where the version stands in the answer; without a pattern it is the whole answer.
    void set_version_capture(const QString &pattern, int group);
    // Either may be empty. They hold for known versions.
    void set_version_bounds(const QString &minimum, const QString &maximum);
    // In place of that option, for a program that has to show more than a version. `done` takes an empty one,
    // and the problem, from a file that can't be used.
    using Question =
        std::function<void(const QString &path,
                           const std::function<void(const QString &version, const QString &problem)> &done)>;
    void set_question(const Question &question) { question_ = question; }
    // Asks the files behind the first that fits too, for found_binaries().
    void set_check_all(bool all) { check_all_ = all; }

    // Finds the first file that answers with a fitting version. `done` is called once, perhaps at once. A
    // program found before is not looked for again while it is there.
    void which(const std::function<void(bool available)> &done);

    const QString &name() const { return name_; }
    bool available() const { return !fq_path().isEmpty(); }
    QString fq_path() const { return found_.fq_path; }
    QString fq_dir() const;
    QString version() const { return found_.version; }
    // Of the file found, in small hexadecimal digits; empty without one. A worker reads it, once.
    QFuture<QString> SHA1hash() const;
    // What the last search came upon, for the log.
    const QList<TBinaryEntry> &found_binaries() const { return binaries_; }

    // The process that runs it now.
    std::optional<int> is_running() const;

private:
    void probe(qsizetype index);
    void judge(qsizetype index, bool runs, const QString &version);
    void finish();

    QString name_;
    QStringList file_names_;
    QList<TKnownFolderWithSubPathes> search_pathes_;
    Question question_;
    QString version_cmdline_ = QStringLiteral("-version");
    QRegularExpression version_capture_;
    int capture_group_ = 0;
    QString minimum_;
    QString maximum_;
    bool check_all_ = false;

    QList<TBinaryEntry> binaries_;
    TBinaryEntry found_;
    mutable std::shared_ptr<QFuture<QString>> hash_;
    std::shared_ptr<TRunApp> probe_;
    QList<std::function<void(bool available)>> waiting_;
};
