#pragma once
#include <filesystem>

// Makes an empty file, with its folder, for somebody to open and fill. In the folder for temporary files everybody may
// write: under a name that can be guessed, another user may have left a link into this user's own files. So whatever
// stands there is taken away first, and the answer is false when it stays, or when the folder is somebody else's.
bool ZavMakeTemporaryFile(const std::filesystem::path& path);
