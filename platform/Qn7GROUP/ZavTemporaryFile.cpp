/*
 * Makes an empty file and answers false as soon as a step fails. The folder is made if need be and
 * then checked, before anything in it is removed or created.
 */
#include "ZavTemporaryFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

bool IsTrusted(const struct stat& entry) {
  return entry.st_uid == geteuid() || entry.st_uid == 0;
}

// Whether nobody else can put another file in the place of ours.
bool IsSafeFolder(const std::filesystem::path& folder) {
  struct stat entry = {}, target = {};
  if (lstat(folder.c_str(), &entry) != 0 || !IsTrusted(entry)) return false;
  if (stat(folder.c_str(), &target) != 0 || !IsTrusted(target) || !S_ISDIR(target.st_mode)) return false;
  // Where group or others may write, the sticky bit is required, as in a folder of mode 1777: it
  // keeps users from renaming or removing each other's entries.
  return (target.st_mode & S_ISVTX) || !(target.st_mode & (S_IWGRP | S_IWOTH));
}

}  // namespace

bool ZavMakeTemporaryFile(const std::filesystem::path& path) {
  const std::filesystem::path folder = path.has_parent_path() ? path.parent_path() : ".";
  std::error_code ignored;
  if (std::filesystem::create_directories(folder, ignored))
    std::filesystem::permissions(folder, std::filesystem::perms::owner_all, ignored);
  if (!IsSafeFolder(folder)) return false;
  unlink(path.c_str());
  // O_EXCL fails if the name is still taken, even by a link, so the result of unlink need not be
  // looked at.
  const int file = open(path.c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0600);
  return file >= 0 && close(file) == 0;
}
