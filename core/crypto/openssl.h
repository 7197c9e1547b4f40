#pragma once

#include <openssl/err.h>

#include <memory>

template <auto free_function>
struct OpenSslDeleter {
    void operator()(auto *object) const { free_function(object); }
};

// Owns an object of OpenSSL: OpenSslPtr<EVP_MD_CTX, EVP_MD_CTX_free>.
template <class T, auto free_function>
using OpenSslPtr = std::unique_ptr<T, OpenSslDeleter<free_function>>;

// For a scope that may fail. Its errors would stay in a queue of the thread, where the next TLS connection
// would take them for its own.
struct OpenSslErrorCleaner {
    ~OpenSslErrorCleaner() { ERR_clear_error(); }
};
