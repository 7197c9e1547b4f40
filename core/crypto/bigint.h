#pragma once

#include "core/crypto/openssl.h"

#include <QByteArray>
#include <QString>

#include <openssl/bn.h>

#include <compare>
#include <stdexcept>

// Arithmetic that has no result.
class EBnError : public std::runtime_error {
public:
    enum Code {
        bad_input = -4,
        buffer_too_small = -8,
        negative = -10,
        division_by_zero = -12,
        not_acceptable = -14, // there is no inverse, or no such prime
        limit_reached = -16,
    };
    explicit EBnError(Code code);
    Code err_code() const { return code_; }

private:
    Code code_;
};

// A signed number of up to 640,000 bits. It may be secret, so its memory is cleared when it goes.
class BigInt {
public:
    BigInt(qint64 value = 0);
    BigInt(const BigInt &other);
    BigInt(BigInt &&other) = default;
    BigInt &operator=(BigInt other);

    // Unsigned bytes, as few as the number needs; none for 0.
    static BigInt read(QByteArrayView bytes, bool little_endian = false);
    QByteArray write(bool little_endian = false) const;
    QByteArray write_binary(int size, bool little_endian = false) const; // filled up with zeros
    // Digits in a radix of 2 to 35. Hexadecimal ones come in pairs, and 0 has none.
    static BigInt read_string(QStringView text, int radix);
    QString write_string(int radix) const;

    int msb() const { return BN_num_bits(bignum()); } // how many bits it has
    int lsb() const;                                  // the place of its lowest set bit; 0 for 0
    bool get_bit(int position) const { return BN_is_bit_set(bignum(), position); }
    void set_bit(int position, bool value);
    void truncate(int bits); // keeps that many low bits

    // The low 64 bits, without and with the sign.
    quint64 get_abs() const;
    qint64 get_int() const;

    BigInt operator-() const;
    BigInt abs() const;
    BigInt sub_abs(const BigInt &other) const; // of the magnitudes; the other must not be the larger
    // The remainder that is never negative.
    BigInt mod_bn(const BigInt &modulus) const;
    BigInt pow(int exponent) const;
    BigInt exp_mod(const BigInt &exponent, const BigInt &modulus) const;
    BigInt gcd(const BigInt &other) const;
    BigInt inv_mod(const BigInt &modulus) const;
    bool is_prime() const;

    // Drawn so that nobody can foretell them.
    static BigInt random(int bits, int top_bits = 0, int bottom_bits = 0); // that many are set at each end
    static BigInt random_range(const BigInt &range);
    // With its `msb_set` highest bits set. Half of a safe one is prime too.
    static BigInt gen_prime(int bits, bool safe = false, int msb_set = 1, bool multithreaded = false);

    BIGNUM *bignum() const { return number_.get(); }

private:
    OpenSslPtr<BIGNUM, BN_clear_free> number_;
};

BigInt operator+(const BigInt &a, const BigInt &b);
BigInt operator-(const BigInt &a, const BigInt &b);
BigInt operator*(const BigInt &a, const BigInt &b);
BigInt operator/(const BigInt &a, const BigInt &b); // rounds towards zero
BigInt operator%(const BigInt &a, const BigInt &b); // has the sign of a
BigInt operator<<(const BigInt &a, int count);
BigInt operator>>(const BigInt &a, int count);
bool operator==(const BigInt &a, const BigInt &b);
std::strong_ordering operator<=>(const BigInt &a, const BigInt &b);
