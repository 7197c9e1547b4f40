#pragma once

#include "update/online/post_params.h"

#include <QDateTime>

enum class ESignatureStatus { SS_UNSIGNED, SS_INVALID, SS_SIGNED };

// What a service has answered: lines of "key=value", perhaps between two markers.
//
//     status=no_update
//     signts=1700000000
//     signki=0
//     signd=BASE64 of the RSA signature over every byte before "signki"
struct SignedAnswer {
    ESignatureStatus signature = ESignatureStatus::SS_UNSIGNED;
    TpostParams values = TpostParams(); // of a signed answer only those that the signature covers
    QDateTime time = {};                // of the signature
    QByteArray body = {};               // without the markers
};

// Nothing for an empty answer, and for one that lacks its end marker.
std::optional<SignedAnswer> read_signed_answer(const QByteArray &text, const TRSAKey &key);
