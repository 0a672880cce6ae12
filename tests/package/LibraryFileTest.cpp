// Reads the shared library as a file: what it would run when it is loaded, and which names it gives away.
#include <elf.h>
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <regex>
#include <set>
#include <span>
#include <string_view>
#include <vector>

using testing::IsEmpty;

namespace {

std::string ReadFile(const std::filesystem::path& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

class LibraryFile {
 public:
  explicit LibraryFile(const char* path) : fBytes(ReadFile(path)) {}

  std::string_view Text(const Elf64_Shdr& section) const {
    return {At<char>(section.sh_offset), section.sh_size};
  }

  // The section's size, 0 when there is none.
  size_t SizeOf(std::string_view name) const {
    const std::string_view names = Text(Sections()[Header().e_shstrndx]);
    for (const Elf64_Shdr& section : Sections()) {
      if (names.data() + section.sh_name == name) return section.sh_size;
    }
    return 0;
  }

  // The names in a symbol table (SHT_SYMTAB: all; SHT_DYNSYM: those that other files see) that pass.
  template <class Predicate>
  std::vector<std::string_view> Names(Elf64_Word table, Predicate passes) const {
    std::vector<std::string_view> names;
    for (const Elf64_Shdr& section : Sections()) {
      if (section.sh_type != table) continue;
      const char* text = Text(Sections()[section.sh_link]).data();
      for (const Elf64_Sym& symbol :
           std::span(At<Elf64_Sym>(section.sh_offset), section.sh_size / sizeof(Elf64_Sym))) {
        if (passes(symbol, text + symbol.st_name)) names.push_back(text + symbol.st_name);
      }
    }
    return names;
  }

 private:
  template <class T>
  const T* At(size_t offset) const {
    return reinterpret_cast<const T*>(fBytes.data() + offset);
  }
  const Elf64_Ehdr& Header() const { return *At<Elf64_Ehdr>(0); }
  std::span<const Elf64_Shdr> Sections() const {
    return {At<Elf64_Shdr>(Header().e_shoff), Header().e_shnum};
  }

  const std::string fBytes;
};

const LibraryFile& Library() {
  static const LibraryFile library(LIBRARY_FILE);
  return library;
}

}  // namespace

TEST(LibraryFile, RunsNothingWhenLoaded) {
  const auto initialisers = Library().Names(SHT_SYMTAB, [](const Elf64_Sym&, std::string_view name) {
    return name.starts_with("_GLOBAL__sub_I_");
  });
  EXPECT_THAT(initialisers, IsEmpty())
      << "These files have a variable that is made when the library is loaded.";
  const auto own = Library().Names(SHT_SYMTAB, [](const Elf64_Sym&, std::string_view name) {
    return name == "frame_dummy" || name == "init_have_lse_atomics";  // the second on arm64
  });
  EXPECT_EQ(Library().SizeOf(".init_array"), own.size() * sizeof(void*))
      << "Only the compiler's own entries belong there.";
}

TEST(LibraryFile, LeavesNothingToRunAtExit) {
  const auto registrations = Library().Names(SHT_DYNSYM, [](const Elf64_Sym&, std::string_view name) {
    return name == "__cxa_atexit" || name == "atexit";
  });
  EXPECT_THAT(registrations, IsEmpty())
      << "A static variable has a destructor. `nm -A` on the object files tells which "
         "file asks for __cxa_atexit; let it keep a reference to an object that is "
         "never deleted.";
  EXPECT_EQ(Library().SizeOf(".fini_array"), sizeof(void*)) << "Only the compiler's own entry belongs there.";
}

namespace {

bool IsExported(const Elf64_Sym& symbol, std::string_view) {
  return symbol.st_shndx != SHN_UNDEF && ELF64_ST_BIND(symbol.st_info) != STB_LOCAL;
}

}  // namespace

TEST(LibraryFile, ExportsOnlyPublicNames) {
  const std::regex isPublic("(k|_)?(PL|DR|QL|KX|FO).*");
  const auto foreign = Library().Names(SHT_DYNSYM, [&](const Elf64_Sym& symbol, std::string_view name) {
    return IsExported(symbol, name) && !std::regex_match(name.begin(), name.end(), isPublic);
  });
  EXPECT_THAT(foreign, IsEmpty());
}

TEST(LibraryFile, ExportsAllThatItsHeadersDeclare) {
  const auto exported = Library().Names(SHT_DYNSYM, IsExported);
  std::set<std::string> missing;
  size_t count = 0;
  const std::regex declaration("PL_EXPORT [^;(]*?(_?k?(PL|DR|QL|KX|FO)\\w+)\\s*[(;]");
  for (const auto& entry : std::filesystem::recursive_directory_iterator(HEADERS)) {
    const std::string header = entry.is_regular_file() ? ReadFile(entry.path()) : "";
    for (std::sregex_iterator match(header.begin(), header.end(), declaration), end; match != end;
         ++match, ++count) {
      missing.insert((*match)[1]);
    }
  }
  for (const std::string_view name : exported) missing.erase(std::string(name));
  EXPECT_GT(count, 50u);
  EXPECT_THAT(missing, IsEmpty());
}
