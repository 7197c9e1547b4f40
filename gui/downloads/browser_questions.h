#pragma once

#include "engine/cookies/cookie_extractor.h"
#include "gui/questions/notification_service.h"

// Asks the user for what a browser's cookies can't be read without: a login, or that the browser is closed.
class BrowserQuestions : public IcookiesExtractorClient {
public:
    explicit BrowserQuestions(TnotificationService &questions) : questions_(questions) {}

    // Where a running browser keeps the one for the login from starting, the question offers to swap them.
    void OnBrowserStartRequest(TCookieExtractor &extractor, const std::shared_ptr<TRunApp> &browser_to_kill,
                               const std::shared_ptr<TRunApp> &browser_to_start) override;
    void OnBrowserShutdownRequest(TCookieExtractor &extractor,
                                  const std::shared_ptr<TRunApp> &browser) override;

private:
    TnotificationService &questions_;
};
