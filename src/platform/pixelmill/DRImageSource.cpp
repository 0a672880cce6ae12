/*
 * Reads HEIC files through libheif in two stages: the constructor opens the file and gathers the
 * properties of its top-level images, and image() decodes pixels on demand and keeps them. Both
 * stages use the one context in Reader, where an entry's item ID finds its image. That context
 * reads the file's bytes in place, so fFile has to outlive fReader, which the order of the members
 * ensures.
 */
#include "platform/pixelmill/DRImageSource.h"

#include "platform/pixelmill/HeifLibrary.h"
#include "platform/pixelmill/ImageMetadata.h"
#include "platform/plinth/PLNumber.h"

struct DRImageSource::Reader {
  const HeifLibrary& heif = HeifLibrary::Shared();
  // Needs the loaded library, so the constructor tests for it before it makes a Reader.
  const HeifOwner<heif_context> context{heif.heif_context_alloc()};

  std::vector<heif_item_id> Open(std::span<const std::byte> file) const {
    constexpr int kLargestSide = 4096;
    // The limit has to be in place before the file is parsed.
    heif.heif_context_set_maximum_image_size_limit(context.get(), kLargestSide);
    // With zero, libheif decodes in the calling thread and starts none of its own.
    heif.heif_context_set_max_decoding_threads(context.get(), 0);
    if (!HeifSucceeded(heif.heif_context_read_from_memory_without_copy(context.get(), file.data(),
                                                                       file.size(), nullptr)))
      return {};
    std::vector<heif_item_id> items(size_t(heif.heif_context_get_number_of_top_level_images(context.get())));
    heif.heif_context_get_list_of_top_level_image_IDs(context.get(), items.data(), int(items.size()));
    return items;
  }

  HeifOwner<heif_image_handle> Handle(heif_item_id item) const {
    return HeifMake<heif_image_handle>(
        [&](auto out) { return heif.heif_context_get_image_handle(context.get(), item, out); });
  }

  // The first block of the type.
  std::vector<std::byte> Metadata(const heif_image_handle* handle, const char* type) const {
    heif_item_id block;
    // With no such block the ID stays unset, so it must not be used below.
    if (heif.heif_image_handle_get_list_of_metadata_block_IDs(handle, type, &block, 1) < 1) return {};
    std::vector<std::byte> bytes(heif.heif_image_handle_get_metadata_size(handle, block));
    if (!bytes.empty() && !HeifSucceeded(heif.heif_image_handle_get_metadata(handle, block, bytes.data())))
      return {};
    return bytes;
  }

  TPLRef<PLDictionary> Properties(heif_item_id item) const {
    const auto properties = PLMake<PLMutableDictionary>();
    const auto handle = Handle(item);
    if (!handle) return properties;
    const int32_t width = heif.heif_image_handle_get_width(handle.get());
    const int32_t height = heif.heif_image_handle_get_height(handle.get());
    // A size that won't be decoded is not recorded, and image() takes the missing height as the
    // sign to return null without trying.
    if (DRImage::IsSizeToDecode(width, height)) {
      properties->set(kDRImagePropertyPixelWidth, PLNumber::Make(width));
      properties->set(kDRImagePropertyPixelHeight, PLNumber::Make(height));
    }
    const auto exifBytes = Metadata(handle.get(), "Exif"), xmpBytes = Metadata(handle.get(), "mime");
    const TableView exif(exifBytes);  // begins with the offset of its TIFF header
    // An offset of 6, for example, puts the TIFF header at byte 4 + 6 = 10. If that is past the
    // end the view is empty, and ReadExifBlock() adds nothing.
    ReadExifBlock(exif.from(sizeof(BE32) + exif.u32(0)), *properties);
    ReadXMPPacket(TableView(xmpBytes), *properties);
    return properties;
  }

  TPLRef<DRImage> Decode(heif_item_id item) const {
    const auto handle = Handle(item);
    const auto decoded = HeifMake<heif_image>([&](auto out) {
      return heif.heif_decode_image(handle.get(), out, heif_colorspace_RGB, heif_chroma_interleaved_RGBA,
                                    nullptr);
    });
    if (!decoded) return nullptr;
    int rowBytes = 0;
    const uint8_t* const pixels =
        heif.heif_image_get_plane(decoded.get(), heif_channel_interleaved, &rowBytes);
    // The handle knows whether the colours are already multiplied by alpha. Mistaking one kind for
    // the other would change the colour of translucent pixels.
    const bool isPremultiplied = heif.heif_image_handle_is_premultiplied_alpha(handle.get());
    return DRImage::MakeFromRGBA(heif.heif_image_get_width(decoded.get(), heif_channel_interleaved),
                                 heif.heif_image_get_height(decoded.get(), heif_channel_interleaved),
                                 rowBytes, pixels,
                                 isPremultiplied ? DRImage::Alpha::Premultiplied : DRImage::Alpha::Straight);
  }
};

DRImageSource::DRImageSource(const PLData* file) : fFile(file) {
  // Without a reader there are no entries either, so count() is 0 and no index is valid for
  // image().
  if (!file || file->length() == 0 || !HeifLibrary::Shared()) return;
  fReader = std::make_unique<Reader>();
  for (const heif_item_id item : fReader->Open(file->bytes()))
    fEntries.push_back({item, fReader->Properties(item), nullptr});
}

DRImageSource::~DRImageSource() = default;

TPLRef<DRImage> DRImageSource::image(PLIndex index) const {
  const Entry& entry = fEntries[size_t(index)];
  if (!entry.properties->contains(kDRImagePropertyPixelHeight)) return nullptr;
  // Entries and their properties stay as the constructor left them, so only decoding needs the
  // lock. It is held throughout, so a second thread waits and then gets the same image. After a
  // failure the image stays null, and the next call tries again.
  const std::lock_guard lock(fLock);
  if (!entry.image) entry.image = fReader->Decode(entry.item);
  return entry.image;
}
