#pragma once

#include "engine/cookies/cookie_extractor.h"
#include "gui/questions/notification_service.h"

// Asks the user for what a browser's cookies can't be read without: a login, or that the browser is closed.
class BrowserQuestions : public IcookiesExtractorClient {
public:
    explicit BrowserQuestions(TnotificationService &questions) : questions_(questions) {}

    void OnBrowserStartRequest(TCookieExtractor &extractor) override;
    void OnBrowserShutdownRequest(TCookieExtractor &extractor,
                                  const std::shared_ptr<TRunApp> &browser) override;

private:
    TnotificationService &questions_;
};
