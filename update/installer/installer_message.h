#pragma once

#include "core/os/ipc/remote_op_record.h"
#include "update/installer/install_item.h"

// What we and the installer say to each other. Numbers and the order of fields are fixed.

BOOST_DEFINE_FIXED_ENUM_CLASS(EOperation_code, quint8, opcode_nop, opcode_getversion, opcode_copy,
                              opcode_move, opcode_delete, opcode_execute, opcode_download, opcode_install,
                              opcode_update, opcode_getvar, opcode_setvar, opcode_getop, opcode_action,
                              opcode_shutdown, opcode_cert_install, opcode_cert_remove)

BOOST_DEFINE_FIXED_ENUM_CLASS(EOperation_result, quint8, opres_pending, opres_success, opres_disconnected,
                              opres_invalid_data, opres_action_failed, opres_unknown_opcode,
                              opres_unknown_operation, opres_missing_parameter, opres_invalid_parameter)

// A request or its reply.
struct TInstallerMessage {
    char HDR[8] = {'Z', 'E', 'M', 'I', 'N', 'S', 'T', 'M'};
    EOperation_code command = EOperation_code::opcode_nop;
    EOperation_result response = EOperation_result::opres_pending;
    QString infos = {}; // the id of an operation, or a variable's name or value
    QList<TRemoteParameter> params = {};
    QList<quint8> blob = {};

    bool succeeded() const { return response == EOperation_result::opres_success; }
    bool was_taken() const { return succeeded() || response == EOperation_result::opres_pending; }
    QByteArray blob_bytes() const { return {reinterpret_cast<const char *>(blob.data()), blob.size()}; }
};
BOOST_DESCRIBE_STRUCT(TInstallerMessage, (), (HDR, command, response, infos, params, blob))

QByteArray to_bytes(const TInstallerMessage &message);
std::optional<TInstallerMessage> read_installer_message(QByteArray bytes); // nothing for a damaged one
// Of the message that the bytes begin with; 0 while it is not whole.
qsizetype installer_message_length(const QByteArray &bytes);

QList<quint8> to_blob(const QList<TInstallItem> &components);
QList<quint8> to_blob(const QList<TRemoteParameter> &pairs);
