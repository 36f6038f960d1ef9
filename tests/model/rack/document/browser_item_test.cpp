/*
 * Builds folders on disk and checks the tree of browser items made from them. A root item lists
 * its folder when asked for children, lets a delegate leave out or rename entries, and keeps the
 * list until flush(). Items are found again by outline path, which uses shown names, or by file
 * path.
 */
#include "model/rack/document/browser_item.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "platform/files.h"
#include "support/scratch_folder.h"

using namespace quarlo_model;

namespace {

struct NoText final : KMBrowserItemDelegate {
  bool browserItemShouldAddChildItemForPath(KMBrowserItem&, const std::string& path, bool) override {
    return !path.ends_with(".txt");
  }
  // An empty text keeps the name of the file.
  std::string browserItemAlternateNameForPath(KMBrowserItem&, const std::string& path, bool) override {
    return path.ends_with("b.mid") ? "Bass" : "";
  }
};

class BrowserItems : public testing::Test {
 protected:
  void put(const std::string& name, const std::string& content = "x") {
    std::filesystem::create_directories(std::filesystem::path(folder / name).parent_path());
    platform::writeFile(folder / name, content);
  }
  // One "name:type " for each child, so a single comparison covers names, types and order.
  static std::string listOf(KMBrowserItem& item) {
    std::string list;
    for (size_t i = 0; i < item.numChildren(); ++i)
      list += item.childAtIndex(i)->name() + ":" + std::to_string(item.childAtIndex(i)->itemType()) + " ";
    return list;
  }
  ScratchFolder folder;
};

TEST_F(BrowserItems, ListAFolderInItsOrder) {
  for (const char* name :
       {"Root/a.kstk", "Root/b.mid", "Root/c.WAV", "Root/notes.txt", "Root/.hidden", "Root/sub/d.kmod"})
    put(name);
  // The order file uses shown names, so b.mid stands in it as Bass, and a line may end with a
  // carriage return. The folder sub is not named in it and comes last. Types ignore case: c.WAV is
  // listed as type 3.
  put("Root/sort.txt", "c.WAV\r\nBass\na.kstk\n");
  NoText delegate;
  KMFileBrowserItem root(folder / "Root");
  root.setDelegate(&delegate);
  EXPECT_EQ(listOf(root), "c.WAV:3 Bass:4 a.kstk:2 sub:6 ");

  KMBrowserItem* deep = root.itemForOutlinePath("/Root/sub/d.kmod");
  ASSERT_TRUE(deep);
  EXPECT_EQ(deep->outlinePath(), "/Root/sub/d.kmod");
  EXPECT_EQ(root.searchChildrenForPath(folder / "Root/sub/d.kmod"), deep);
  EXPECT_TRUE(deep->hasParent(&root));
  EXPECT_FALSE(root.itemForOutlinePath("/Other/sub/d.kmod"));
  // Names are compared whole between slashes, so a path that merely begins like the root leads
  // nowhere.
  EXPECT_FALSE(root.itemForOutlinePath("/Rootsub"));

  put("Root/e.mp3");
  // The children were listed before this file was written, so it stays unseen until the flush.
  EXPECT_EQ(root.numChildren(), 4u);
  root.flush();
  EXPECT_EQ(root.numChildren(), 5u);
}

TEST_F(BrowserItems, ListAFolderWithoutAnOrderByName) {
  for (const char* name : {"Snare.wav", "hat.wav", "Kick.wav", "clap.wav", "Hat.wav", "Tom.wav"}) put(name);
  KMFileBrowserItem root(folder / ".");
  // Case is ignored at first, which puts clap before Kick; names that differ only in case follow
  // with the capital first.
  EXPECT_EQ(listOf(root), "clap.wav:3 Hat.wav:3 hat.wav:3 Kick.wav:3 Snare.wav:3 Tom.wav:3 ");
}

TEST_F(BrowserItems, LinksStandForTheirTargets) {
  put("Real/x.kstk");
  std::filesystem::create_directories(folder / "Root");
  std::filesystem::create_directory_symlink(folder / "Real", folder / "Root/Link");
  // Real and Root now contain each other, so the search for a missing path below has to notice the
  // circle to come to an end.
  std::filesystem::create_directory_symlink(folder / "Root", folder / "Real/Circle");
  std::filesystem::create_symlink(folder / "Root/Loop", folder / "Root/Loop");
  KMFileBrowserItem root(folder / "Root");
  // The link is listed under the name of its target, Real, and not as Link.
  KMBrowserItem* link = root.itemForOutlinePath("/Root/Real");
  ASSERT_TRUE(link);
  EXPECT_EQ(link->path(), folder / "Real");
  EXPECT_EQ(link->itemType(), kFolderItem);
  EXPECT_EQ(root.searchChildrenForPath("/nowhere"), nullptr);
  EXPECT_FALSE(root.itemForOutlinePath("/Root/Loop")->hasChildren());
}

}  // namespace
