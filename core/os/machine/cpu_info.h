#pragma once

#include "core/os/machine/cpu_identity.h"

#include <QByteArrayList>
#include <QString>

// The processor, as logs and reports describe it. Code that depends on it asks cpu_features().
struct TCpuInfo : CpuIdentity {
    // These the kernel tells, of the whole machine.
    QString brand_name;
    int LogicalCore = 0;
    int PhysicalCore = 0;
    QByteArrayList flags; // by the kernel's names: "sse4_1"
    quint64 hints = 0;    // those of CpuFeature

    QString instruction_set_text() const; // "MMX,sse,sse2,avx512[f,cd]"
    // What it does well and what badly, and the length of its cache lines.
    QString GetCpuPerformances(const QString &separator) const;
};

const TCpuInfo &global_cpu_info();

// From the text of /proc/cpuinfo; without identity and hints.
TCpuInfo parse_cpu_info(const QByteArray &text);
