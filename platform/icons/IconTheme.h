// Finds the PNG files of an icon as the desktop does: in a theme, the themes that it inherits from,
// "hicolor", and last among the loose pictures. Nothing is kept between calls, since pictures are
// needed only when an icon of the theme is made into a custom one.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/icons/JzImage.h"
#include "platform/objects/Collections.h"

class IconTheme {
 public:
  // `folders` hold themes, the most important first.
  IconTheme(std::string name, std::vector<std::string> folders)
      : fName(std::move(name)), fFolders(std::move(folders)) {}
  // The theme that the user's GTK or KDE settings name, else GTK's default.
  static IconTheme ofUser();

  // One picture of each size, the smallest first, for the best name of the first theme that has
  // any.
  std::vector<TRef<JzImageRef>> images(const QkArray& names) const;

 private:
  struct Theme {
    std::string name;
    std::vector<std::string> subfolders;
  };
  void addWithParents(const std::string& name, std::vector<Theme>& themes) const;
  std::vector<TRef<JzImageRef>> imagesIn(const Theme& theme, std::string_view name) const;

  std::string fName;
  std::vector<std::string> fFolders;
};
