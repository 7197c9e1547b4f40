#include "gui/downloads/browser_questions.h"

#include "core/locale/translation.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr int automatic = 41;
constexpr int shutdown = answer::Ok;
constexpr int closed_by_hand = answer::Retry;
constexpr int authenticated = answer::Accept;

constexpr auto closing_limit = 10s; // a browser may ask its user about open pages

const auto shutdown_body =
    translatable(uR"(<p>To obtain authentication information, your browser need to be closed.</p>
<p>Please click on the corresponding action button :
<ul>
<li><u><b>Automatic</b></u>: Browser will be closed and restarted in remote control mode (*)</li>
<li><u><b>Shutdown</b></u>: Browser will be closed (shutdown) and restarted once data is collected</li>
<li><u><b>Manual</b></u>: You will have to close manually your browser to use this</li>
<li><u><b>Cancel</b></u>: Cancel the download entirely</li>
</ul></p>
<p>(*) Please note that in remote control mode, your browser will not need to be restarted to update the cookies,
but it decrease its confidentialy toward authentication data stored in cookies.
In case of doubt, don't use this action.</p>)"_s);

QString start_body(bool offers_closing)
{
    QStringList texts{
        translate(u"To obtain authentication information, your browser need to be started in remote mode."_s),
        translate(
            u"Then, you need to make sure that you are authenticated on the site you want to download the video from."_s)};
    if (offers_closing)
        texts += translate(
            u"You must <button type=\"button\" class=\"button-zem\" onclick=\"close_browser\">close browser</button> first, as it prevent the startup of the remote mode."_s);
    texts += translate(
        u"Once done, click on <button type=\"button\" class=\"button-zem\" modalresult=\"35\"> I'm authenticated </button>"_s);
    return paragraphs(texts);
}

void close_browser(TRunApp &browser, const std::function<void()> &then)
{
    browser.GenerateCtrlC();
    browser.schedule_kill(
        closing_limit, [then](bool) { then(); }, 0);
}

} // namespace

void BrowserQuestions::OnBrowserStartRequest(TCookieExtractor &extractor,
                                             const std::shared_ptr<TRunApp> &browser_to_kill,
                                             const std::shared_ptr<TRunApp> &browser_to_start)
{
    TNotificationInstance question{
        .uid = u"start_browser"_s,
        .title = translate(u"Start your browser in remote mode"_s),
        .body = start_body(bool(browser_to_kill)),
        .dialog_buttons =
            {create_button(
                 translate(u"I'm authenticated"_s), authenticated,
                 translate(u"Tell downloader that it can collect the cookies from your browser now."_s)),
             standard_button(answer::Cancel, translate(u"Select this to use another download method"_s))},
        .completed =
            [&extractor](const TAnswer &given) {
                if (given.modal_result == authenticated)
                    extractor.start_fetch();
                else
                    extractor.cancel_fetch();
            },
    };
    if (browser_to_kill) {
        const auto swap_browsers = [browser_to_kill, browser_to_start] {
            close_browser(*browser_to_kill, [browser_to_start] { browser_to_start->run(); });
        };
        question.calls[u"close_browser"_s] = swap_browsers;
        question.dialog_buttons.insert(
            1, create_button(translate(u"Close browser"_s), answer::None,
                             translate(u"Close the browser that prevent the remote mode to start"_s),
                             swap_browsers));
    }
    questions_.PushNotification(question);
}

void BrowserQuestions::OnBrowserShutdownRequest(TCookieExtractor &extractor,
                                                const std::shared_ptr<TRunApp> &browser)
{
    const auto go_on = [&extractor, browser](const TAnswer &given) {
        extractor.set_keep_remote_mode(given.modal_result == automatic);
        if (given.modal_result == closed_by_hand)
            return extractor.start_fetch();
        if (given.modal_result != automatic && given.modal_result != shutdown)
            return extractor.cancel_fetch();
        close_browser(*browser, [&extractor] { extractor.start_fetch(); });
    };
    questions_.PushNotification({
        .uid = u"shutdown_browser"_s,
        .title = translate(u"Shutdown/restart your browser"_s),
        .body = translate(shutdown_body),
        .dialog_buttons =
            {create_button(translate(u"Manual"_s),
                           closed_by_hand, // first, as a stray Return must close nothing
                           translate(u"Select this after closing your browser manually"_s)),
             create_button(translate(u"Shutdown"_s), shutdown,
                           translate(u"Automatic shutdown / restart of the browser"_s)),
             create_button(
                 translate(u"Automatic"_s), automatic,
                 translate(u"Automatic restart of your browser and reopen it in remote control mode"_s)),
             standard_button(answer::Cancel, translate(u"Select this to use another download method"_s))},
        .completed = go_on,
    });
}
