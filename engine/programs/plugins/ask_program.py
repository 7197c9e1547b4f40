# How the others ask Fetchora, at the sockets that the environment names.

import json
import os
import socket


def ask_program(name, question):
    with socket.socket(socket.AF_UNIX) as program:
        program.connect(os.environ[name])
        program.sendall(json.dumps(question).encode() + b'\n')
        return program.makefile('rb').read()
