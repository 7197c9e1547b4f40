#pragma once

class TRemoteOperation;
class TRunApp;

// Makes a run the work of an operation, which then follows its start, its percentages and its exit code, and
// kills it when cancelled. A run without arguments takes them from the operation's source, its name from the
// target, and its folder from the parameter "current_directory". False unless the run is ready.
bool mirror_run(TRunApp &run, TRemoteOperation &operation);
