/*
 * Routes each call of a kernel through an atomic pointer to one of its bodies. The pointer starts
 * at bind, which picks a body by cpu_features, stores it and runs it, so later calls go straight
 * there. Each Primitive type has a pointer of its own.
 */
#pragma once

#include "core/text/primitives/block.h"
#include "core/text/primitives/cpu_features.h"

#include <atomic>

// A kernel with a body for each processor level. The first call binds it to the best one for this processor.
template <class Kernel, class Function = decltype(Kernel::reference)>
struct Primitive;

template <class Kernel, class Result, class... Arguments>
struct Primitive<Kernel, Result(Arguments...)> {
    using Body = Result (*)(Arguments...);

    [[gnu::target("avx512bw,bmi2")]] static Result avx512(Arguments... arguments)
    {
        return Kernel::template run<Block64>(arguments...);
    }
    [[gnu::target("avx2")]] static Result avx2(Arguments... arguments)
    {
        return Kernel::template run<Block32>(arguments...);
    }
    static Result sse2(Arguments... arguments) { return Kernel::template run<Block16>(arguments...); }

    static constexpr Body best(quint64 features)
    {
        // Block64 loads short texts with _bzhi_u64, which belongs to BMI2, so AVX512BW alone is
        // not enough for this body.
        constexpr quint64 avx512_and_masks = CpuFeature::AVX512BW | CpuFeature::BMI2;
        if ((features & avx512_and_masks) == avx512_and_masks)
            return avx512;
        if (features & CpuFeature::AVX2)
            return avx2;
        if (features & CpuFeature::SSE2)
            return sse2;
        return Kernel::reference;
    }

    static Result call(Arguments... arguments) { return bound.load(std::memory_order_relaxed)(arguments...); }

private:
    // Threads that meet here all bind the same body.
    static Result bind(Arguments... arguments)
    {
        const Body body = best(cpu_features());
        bound.store(body, std::memory_order_relaxed);
        return body(arguments...);
    }

    // Set at compile time, so that a call from another static's constructor already finds bind.
    // Relaxed order is enough: the pointer leads to code and publishes no data.
    static inline constinit std::atomic<Body> bound = bind;
};
