/*
 * Wraps OpenSSL's BIGNUM in a value type whose operations throw EBnError instead of returning a
 * status. Arithmetic goes through compute, which gives the operation a fresh number to write into,
 * so operands stay as they are, and which holds the result to the size limit. It reports whatever
 * fails as limit_reached, so methods test their preconditions first in order to throw a more exact
 * code. Primes come from searches that may run on several threads and share a flag that tells the
 * others to stop.
 */
#include "core/crypto/bigint.h"

#include "core/text/primitives/digits.h"

#include <QThread>

#include <atomic>
#include <future>
#include <optional>
#include <vector>

using namespace Qt::StringLiterals;
using namespace std::string_literals;

namespace {

constexpr int most_bits = 640000;

const char *text_of(EBnError::Code code)
{
    switch (code) {
    case EBnError::bad_input:
        return "Bad input parameters.";
    case EBnError::buffer_too_small:
        return "The buffer is too small to write to.";
    case EBnError::negative:
        return "The input arguments are negative or result in illegal output.";
    case EBnError::division_by_zero:
        return "The input argument for division is zero, which is not allowed.";
    case EBnError::not_acceptable:
        return "The input arguments are not acceptable.";
    case EBnError::limit_reached:
        return "Memory allocation failed, out of memory or limit reached.";
    }
    // Reached only by a value cast to the enum from outside its list.
    return "Unknown error.";
}

void require(bool condition, EBnError::Code code)
{
    if (!condition)
        throw EBnError(code);
}

// The operation writes its result into the number it is given, and says 1 when it could.
template <class Operation>
BigInt compute(Operation operation)
{
    const OpenSslPtr<BN_CTX, BN_CTX_free> context(BN_CTX_new());
    BigInt result;
    require(operation(result.bignum(), context.get()) == 1 && result.msb() <= most_bits,
            EBnError::limit_reached);
    return result;
}

// Tries the odd numbers whose top bits are set, once around from a random one, until some search has found.
std::optional<BigInt> search_prime(int bits, int top_bits, bool safe, std::atomic_bool &is_found)
{
    // With 8 bits and 2 top bits, a draw of 214 starts the search at 215, and `lowest` is 192 + 1
    // = 193. After 255 comes 257, which has 9 bits, so the search goes on from 193 until it is
    // back at 215.
    BigInt start = BigInt::random(bits, top_bits);
    start.set_bit(0, true);
    BigInt lowest = start >> (bits - top_bits) << (bits - top_bits);
    lowest.set_bit(0, true);

    BigInt candidate = start;
    do {
        // Half of a safe prime must be an odd prime, so bit 1 has to be set; that cheap test
        // spares the costly ones for every other candidate.
        if ((!safe || (candidate.get_bit(1) && (candidate >> 1).is_prime())) && candidate.is_prime()) {
            is_found = true;
            return candidate;
        }
        candidate = candidate + 2;
        if (candidate.msb() > bits)
            candidate = lowest;
    } while (candidate != start && !is_found);
    return std::nullopt;
}

} // namespace

EBnError::EBnError(Code code) : std::runtime_error("huge integer math error: "s + text_of(code)), code_(code)
{
}

BigInt::BigInt(qint64 value) : number_(BN_new())
{
    // Negating after the conversion to unsigned also works for the smallest qint64, whose
    // magnitude of 2^63 does not fit a qint64.
    const quint64 magnitude = value < 0 ? -quint64(value) : value;
    require(number_ && BN_set_word(bignum(), magnitude) == 1, EBnError::limit_reached);
    BN_set_negative(bignum(), value < 0);
}

BigInt::BigInt(const BigInt &other) : number_(BN_dup(other.bignum()))
{
    require(number_ != nullptr, EBnError::limit_reached);
}

// The argument is already a copy, so a failure to copy leaves this number untouched and assigning
// a number to itself is harmless. The old value goes with the parameter.
BigInt &BigInt::operator=(BigInt other)
{
    number_.swap(other.number_);
    return *this;
}

BigInt BigInt::read(QByteArrayView bytes, bool little_endian)
{
    // Tested before the conversion, so the size also fits the int that OpenSSL takes.
    require(bytes.size() <= most_bits / 8, EBnError::limit_reached);
    const auto *from = reinterpret_cast<const uchar *>(bytes.data());
    return compute([&](BIGNUM *result, BN_CTX *) {
        return (little_endian ? BN_lebin2bn : BN_bin2bn)(from, int(bytes.size()), result) != nullptr;
    });
}

QByteArray BigInt::write(bool little_endian) const
{
    return write_binary(BN_num_bytes(bignum()), little_endian);
}

// Writes the magnitude; the sign is lost. The zeros go to the high end: 5 in four bytes is 00 00
// 00 05, or 05 00 00 00 in little-endian order.
QByteArray BigInt::write_binary(int size, bool little_endian) const
{
    require(size >= BN_num_bytes(bignum()), EBnError::buffer_too_small);
    QByteArray bytes(size, Qt::Uninitialized);
    auto *to = reinterpret_cast<uchar *>(bytes.data());
    (little_endian ? BN_bn2lebinpad : BN_bn2binpad)(bignum(), to, size);
    return bytes;
}

// Multiplies by the radix and adds the next digit: "-1F" in radix 16 gives 1, then 1 * 16 + 15 =
// 31, and the sign comes last because the word functions should work on a plain magnitude. An
// empty text or a lone "-" gives 0.
BigInt BigInt::read_string(QStringView text, int radix)
{
    require(radix >= 2 && radix <= 35, EBnError::bad_input);
    const bool is_negative = text.startsWith(u'-');
    BigInt number;
    for (const QChar character : text.sliced(is_negative)) {
        const int digit = digit_value(character);
        require(digit < radix, EBnError::bad_input);
        require(BN_mul_word(number.bignum(), radix) == 1 && BN_add_word(number.bignum(), digit) == 1 &&
                    number.msb() <= most_bits,
                EBnError::limit_reached);
    }
    BN_set_negative(number.bignum(), is_negative);
    return number;
}

QString BigInt::write_string(int radix) const
{
    require(radix >= 2 && radix <= 35, EBnError::bad_input);
    const QString sign = BN_is_negative(bignum()) ? u"-"_s : QString();
    // Built from whole bytes, so 5 becomes "05" and 0 becomes an empty text.
    if (radix == 16)
        return sign + QString::fromLatin1(write().toHex().toUpper());
    QString digits;
    BigInt rest = abs();
    // BN_div_word divides `rest` in place and returns the remainder, so the digits come out lowest
    // first: 10 in radix 3 leaves 1, 0, 1. The loop runs at least once, which gives "0" for 0.
    do
        digits.prepend(u"0123456789ABCDEFGHIJKLMNOPQRSTUVWXY"[BN_div_word(rest.bignum(), radix)]);
    while (rest != 0);
    return sign + digits;
}

int BigInt::lsb() const
{
    int position = 0;
    while (position < msb() && !get_bit(position))
        ++position;
    return position;
}

void BigInt::set_bit(int position, bool value)
{
    require(position >= 0, EBnError::bad_input);
    if (!value)
        BN_clear_bit(bignum(), position); // which refuses one beyond the number: it is clear already
    else
        require(position < most_bits && BN_set_bit(bignum(), position) == 1, EBnError::limit_reached);
}

void BigInt::truncate(int bits)
{
    require(bits >= 0, EBnError::bad_input);
    BN_mask_bits(bignum(), bits); // which refuses a number that is shorter already
}

quint64 BigInt::get_abs() const
{
    BigInt low = *this;
    // BN_get_word returns all ones for a number longer than a word, so the higher bits have to go
    // first.
    low.truncate(64);
    return BN_get_word(low.bignum());
}

qint64 BigInt::get_int() const
{
    // The negation wraps around in unsigned arithmetic: for -5 it gives 2^64 - 5, which converts
    // to -5.
    return qint64(*this < 0 ? -get_abs() : get_abs());
}

BigInt BigInt::abs() const
{
    return *this < 0 ? -*this : *this;
}

BigInt BigInt::sub_abs(const BigInt &other) const
{
    require(abs() >= other.abs(), EBnError::negative);
    return abs() - other.abs();
}

BigInt BigInt::operator-() const
{
    return 0 - *this;
}

// -7 % 5 is -2, so this returns -2 + 5 = 3. A modulus of 0 passes the first test and makes the
// operator throw division_by_zero.
BigInt BigInt::mod_bn(const BigInt &modulus) const
{
    require(modulus >= 0, EBnError::negative);
    const BigInt remainder = *this % modulus;
    return remainder < 0 ? remainder + modulus : remainder;
}

BigInt BigInt::pow(int exponent) const
{
    require(exponent >= 0, EBnError::bad_input);
    // The product is an upper bound for the length of the result, tested before any work is done.
    // It can refuse a power that would fit: 2 has two bits, so exponents above 320000 are refused.
    // The 64-bit product cannot overflow.
    require(qint64(msb()) * exponent <= most_bits, EBnError::limit_reached);
    const BigInt power = exponent;
    return compute(
        [&](BIGNUM *result, BN_CTX *context) { return BN_exp(result, bignum(), power.bignum(), context); });
}

BigInt BigInt::exp_mod(const BigInt &exponent, const BigInt &modulus) const
{
    require(exponent >= 0 && modulus >= 0, EBnError::bad_input);
    require(modulus != 0, EBnError::division_by_zero);
    return compute([&](BIGNUM *result, BN_CTX *context) {
        // The exponent may be a private key; only this way takes the same time for each.
        if (BN_is_odd(modulus.bignum()))
            return BN_mod_exp_mont_consttime(result, bignum(), exponent.bignum(), modulus.bignum(), context,
                                             nullptr);
        return BN_mod_exp(result, bignum(), exponent.bignum(), modulus.bignum(), context);
    });
}

BigInt BigInt::gcd(const BigInt &other) const
{
    return compute(
        [&](BIGNUM *result, BN_CTX *context) { return BN_gcd(result, bignum(), other.bignum(), context); });
}

BigInt BigInt::inv_mod(const BigInt &modulus) const
{
    require(modulus > 0, EBnError::bad_input);
    // Without this test a missing inverse would surface from compute as limit_reached. 3 has the
    // inverse 5 modulo 7, since 15 = 2 * 7 + 1; 4 has none modulo 6, as both are even. Modulo 1
    // the gcd is 1 too, so that case is excluded by itself.
    require(gcd(modulus) == 1 && modulus != 1, EBnError::not_acceptable);
    return compute([&](BIGNUM *result, BN_CTX *context) {
        return BN_mod_inverse(result, bignum(), modulus.bignum(), context) != nullptr;
    });
}

bool BigInt::is_prime() const
{
    const OpenSslPtr<BN_CTX, BN_CTX_free> context(BN_CTX_new());
    // The test is probabilistic. An error gives -1 and so counts as not prime; the sign is
    // ignored, so -7 passes.
    return BN_check_prime(abs().bignum(), context.get(), nullptr) == 1;
}

BigInt BigInt::random(int bits, int top_bits, int bottom_bits)
{
    require(bits >= 0, EBnError::bad_input);
    BigInt number = compute([&](BIGNUM *result, BN_CTX *) {
        // Leaves the top bits to chance, so without `top_bits` the number may be shorter than
        // `bits`.
        return BN_priv_rand(result, bits, BN_RAND_TOP_ANY, BN_RAND_BOTTOM_ANY);
    });
    top_bits = qBound(0, top_bits, bits);
    for (int bit = 0; bit < top_bits; ++bit)
        number.set_bit(bits - 1 - bit, true);
    // Leaves at least one bit between the two ends as drawn: with 8 bits and 2 at the top, no more
    // than 5 are set at the bottom, and bit 5 stays random.
    for (int bit = 0; bit < qMin(bottom_bits, bits - 1 - top_bits); ++bit)
        number.set_bit(bit, true);
    return number;
}

BigInt BigInt::random_range(const BigInt &range)
{
    require(range >= 0, EBnError::bad_input);
    // BN_priv_rand_range refuses an empty range, so 0 is answered here. Otherwise the result lies
    // between 0 and range - 1.
    if (range == 0)
        return 0;
    return compute([&](BIGNUM *result, BN_CTX *) { return BN_priv_rand_range(result, range.bignum()); });
}

BigInt BigInt::gen_prime(int bits, bool safe, int msb_set, bool multithreaded)
{
    require(bits >= 3 && bits <= 16384, EBnError::bad_input);
    // Must be declared before `searches`: the destructor of a future from std::async waits for its
    // thread, and that thread still reads the flag.
    std::atomic_bool is_found = false;
    std::vector<std::future<std::optional<BigInt>>> searches(multithreaded ? QThread::idealThreadCount() : 1);
    // A deferred search runs inside get() on the calling thread. With threads, the flag makes the
    // remaining searches give up after their current candidate, so returning early does not wait
    // for a full round.
    for (auto &search : searches)
        search = std::async(multithreaded ? std::launch::async : std::launch::deferred, search_prime, bits,
                            qBound(1, msb_set, bits), safe, std::ref(is_found));
    for (auto &search : searches) {
        if (const std::optional<BigInt> prime = search.get())
            return *prime;
    }
    // Reached when no number of that shape will do: with 4 bits that must all be set, 15 is the
    // only candidate, and it is not prime.
    throw EBnError(EBnError::not_acceptable);
}

BigInt operator+(const BigInt &a, const BigInt &b)
{
    return compute([&](BIGNUM *result, BN_CTX *) { return BN_add(result, a.bignum(), b.bignum()); });
}

BigInt operator-(const BigInt &a, const BigInt &b)
{
    return compute([&](BIGNUM *result, BN_CTX *) { return BN_sub(result, a.bignum(), b.bignum()); });
}

BigInt operator*(const BigInt &a, const BigInt &b)
{
    return compute(
        [&](BIGNUM *result, BN_CTX *context) { return BN_mul(result, a.bignum(), b.bignum(), context); });
}

BigInt operator/(const BigInt &a, const BigInt &b)
{
    require(b != 0, EBnError::division_by_zero);
    return compute([&](BIGNUM *result, BN_CTX *context) {
        return BN_div(result, nullptr, a.bignum(), b.bignum(), context);
    });
}

BigInt operator%(const BigInt &a, const BigInt &b)
{
    require(b != 0, EBnError::division_by_zero);
    return compute([&](BIGNUM *result, BN_CTX *context) {
        return BN_div(nullptr, result, a.bignum(), b.bignum(), context);
    });
}

BigInt operator<<(const BigInt &a, int count)
{
    require(count >= 0, EBnError::bad_input);
    // Bounds the shift before memory is taken for it; compute then checks the length of the actual
    // result.
    require(count <= most_bits, EBnError::limit_reached);
    return compute([&](BIGNUM *result, BN_CTX *) { return BN_lshift(result, a.bignum(), count); });
}

BigInt operator>>(const BigInt &a, int count)
{
    require(count >= 0, EBnError::bad_input);
    // Shifts the magnitude and keeps the sign, so -5 >> 1 is -2, where a built-in integer would
    // give -3.
    return compute([&](BIGNUM *result, BN_CTX *) { return BN_rshift(result, a.bignum(), count); });
}

bool operator==(const BigInt &a, const BigInt &b)
{
    return BN_cmp(a.bignum(), b.bignum()) == 0;
}

std::strong_ordering operator<=>(const BigInt &a, const BigInt &b)
{
    return BN_cmp(a.bignum(), b.bignum()) <=> 0;
}
