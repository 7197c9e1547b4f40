#include "core/crypto/bigint.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

template <class Operation>
int error_of(Operation operation)
{
    try {
        operation();
    } catch (const EBnError &error) {
        return error.err_code();
    }
    return 0;
}

} // namespace

TEST(BigInt, TextsAndBytesComeBack)
{
    const BigInt number = BigInt::read_string(u"-123456789012345678901234567890", 10);
    EXPECT_EQ(number.write_string(16), u"-018EE90FF6C373E0EE4E3F0AD2");
    for (int radix = 2; radix <= 35; ++radix)
        EXPECT_EQ(BigInt::read_string(number.write_string(radix).toLower(), radix), number) << radix;
    EXPECT_EQ(BigInt(0).write_string(16), u"");
    EXPECT_EQ(BigInt(0).write_string(10), u"0");
    EXPECT_EQ(BigInt(std::numeric_limits<qint64>::min()).write_string(10), u"-9223372036854775808");

    EXPECT_EQ(BigInt(0x1234).write().toHex(), "1234");
    EXPECT_EQ(BigInt(0x1234).write(true).toHex(), "3412");
    EXPECT_EQ(BigInt::read(QByteArray::fromHex("00001234")), 0x1234);
    EXPECT_EQ(BigInt::read(QByteArray::fromHex("34120000"), true), 0x1234);
}

TEST(BigInt, Arithmetic)
{
    const BigInt large = BigInt(1) << 100;
    EXPECT_EQ((large + 1) * (large - 1), (BigInt(1) << 200) - 1);
    EXPECT_EQ((large + 5) % large, 5);
    EXPECT_EQ(large >> 98, 4);
    EXPECT_LT(-large, -1);
    EXPECT_EQ(BigInt(-7) / 2, -3);
    EXPECT_EQ(BigInt(-7) % 2, -1);
    EXPECT_EQ(BigInt(-7).mod_bn(2), 1);
    EXPECT_EQ(BigInt(3).pow(5), 243);

    EXPECT_EQ(BigInt(-2).exp_mod(3, 7), 6);
    EXPECT_EQ(BigInt(-2).exp_mod(2, 7), 4);
    EXPECT_EQ(BigInt(3).exp_mod(3, 10), 7);
    EXPECT_EQ(BigInt(5).exp_mod(0, 7), 1);
    EXPECT_EQ(BigInt(12).gcd(0), 12);
    EXPECT_EQ(BigInt(-12).gcd(18), 6);
    EXPECT_EQ(BigInt(3).inv_mod(7), 5);

    BigInt bits;
    bits.set_bit(70, true);
    bits.set_bit(900, false);
    EXPECT_EQ(bits, BigInt(1) << 70);
    EXPECT_EQ(bits.msb(), 71);
}

TEST(BigInt, WhatHasNoResultIsAnError)
{
    EXPECT_EQ(error_of([] { BigInt::read_string(u"1g", 16); }), EBnError::bad_input);
    EXPECT_EQ(error_of([] { BigInt::read_string(u"1", 36); }), EBnError::bad_input);
    EXPECT_EQ(error_of([] { BigInt(1) / 0; }), EBnError::division_by_zero);
    EXPECT_EQ(error_of([] { BigInt(1).mod_bn(-2); }), EBnError::negative);
    EXPECT_EQ(error_of([] { BigInt(2).exp_mod(-1, 7); }), EBnError::bad_input);
    EXPECT_EQ(error_of([] { BigInt(2).inv_mod(0); }), EBnError::bad_input);
    EXPECT_EQ(error_of([] { BigInt(2).inv_mod(4); }), EBnError::not_acceptable);
    EXPECT_EQ(error_of([] { BigInt(2).inv_mod(1); }), EBnError::not_acceptable);
    EXPECT_EQ(error_of([] { BigInt(3).pow(640000); }), EBnError::limit_reached);
    EXPECT_EQ(error_of([] { BigInt::gen_prime(2); }), EBnError::bad_input);
    EXPECT_EQ(error_of([] { BigInt::gen_prime(4, false, 3); }), EBnError::not_acceptable); // only 15
    EXPECT_EQ(error_of([] { BigInt(3).sub_abs(-5); }), EBnError::negative);
    EXPECT_EQ(error_of([] { BigInt(256).write_binary(1); }), EBnError::buffer_too_small);
}

TEST(BigInt, Primes)
{
    for (const int prime : {2, 3, 997, 2311, 2503, -7})
        EXPECT_TRUE(BigInt(prime).is_prime()) << prime;
    for (const int other : {0, 1, 4, 1003, 2503 * 2503})
        EXPECT_FALSE(BigInt(other).is_prime()) << other;

    const BigInt prime = BigInt::gen_prime(64, true);
    EXPECT_EQ(prime.msb(), 64);
    EXPECT_TRUE(prime.is_prime() && (prime / 2).is_prime());
}

TEST(BigInt, RandomNumbersStayBelowTheirBound)
{
    for (int count = 0; count < 100; ++count) {
        EXPECT_LT(BigInt::random_range(5), 5);
        EXPECT_LE(BigInt::random(70).msb(), 70);
    }
    EXPECT_EQ(BigInt::random_range(1), 0);
    EXPECT_EQ(BigInt::random_range(0), 0);
}

TEST(BigInt, TheEndsOfARandomNumberCanBeSetAndTheSmallestPrimesExist)
{
    const BigInt number = BigInt::random(70, 3, 2);
    EXPECT_EQ(number >> 67, 7);
    EXPECT_EQ(number % 4, 3);
    EXPECT_EQ((number << 5).lsb(), 5);
    for (int bits = 3; bits <= 8; ++bits) {
        EXPECT_EQ(BigInt::gen_prime(bits).msb(), bits);
        const BigInt safe = BigInt::gen_prime(bits, true);
        EXPECT_TRUE(safe.msb() == bits && safe.is_prime() && (safe >> 1).is_prime()) << bits;
    }
}

TEST(BigInt, APrimeBeginsWithTheBitsThatAreAskedFor)
{
    for (const bool multithreaded : {false, true}) {
        const BigInt prime = BigInt::gen_prime(128, false, 20, multithreaded);
        EXPECT_TRUE(prime.is_prime());
        EXPECT_EQ(prime >> 108, 0xFFFFF);
        for (int count = 0; count < 10; ++count) // the only one, also from a start behind it
            EXPECT_EQ(BigInt::gen_prime(6, false, 4, multithreaded), 61);
    }
}

TEST(BigInt, GivesItsLowBits)
{
    BigInt number = -((BigInt(1) << 70) + 0x1234);
    EXPECT_EQ(number.get_abs(), 0x1234u);
    EXPECT_EQ(number.get_int(), -0x1234);
    number.truncate(12);
    EXPECT_EQ(number.write_binary(3).toHex(), "000234");
    EXPECT_EQ(number.write_binary(3, true).toHex(), "340200");
}
