#pragma once

#include <QByteArray>

// Browsers that a request can pass for.
enum class EuserAgentPreset : quint8 {
    user_agent_none,
    user_agent_chrome,
    user_agent_chromium,
    user_agent_firebird,
    user_agent_firefox,
    user_agent_iexplore,
    user_agent_opera,
    user_agent_safari
};

// The value of the header "User-Agent"; empty for user_agent_none.
QByteArray user_agent_text(EuserAgentPreset preset);
