#pragma once

#include "engine/model/request.h"

// Such an address reaches no command line, and no file in the clear. One that radar has overheard may hold a
// token anywhere.
inline bool has_secret_address(const TFullRequest &request)
{
    return request.has_login() || request.origin == request_origin_radar;
}
