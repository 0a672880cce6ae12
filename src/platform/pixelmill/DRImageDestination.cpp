/*
 * Encodes images and their metadata into a HEIC file in memory through libheif. add() only
 * collects images with their merged properties; finalize() then has EncodeImage() convert,
 * compress and annotate them in that order within one context, and writes the context through
 * AppendToFile(). The first failure abandons the whole file, so the caller gets all images or
 * null.
 */
#include "platform/pixelmill/DRImageDestination.h"

#include <algorithm>

#include "platform/pixelmill/HeifLibrary.h"
#include "platform/pixelmill/ImageMetadata.h"

namespace {

// Files are decoded and encoded again when their images change places, so little may be lost each time.
HeifOwner<heif_encoder> MakeEncoder(const HeifLibrary& heif, heif_context* context) {
  constexpr int kQuality = 95;
  auto encoder = HeifMake<heif_encoder>([&](auto out) {
    return heif.heif_context_get_encoder_for_format(context, heif_compression_HEVC, out);
  });
  if (!encoder) return nullptr;
  heif.heif_encoder_set_lossy_quality(encoder.get(), kQuality);
  // Full colour resolution: with the usual 4:2:0 subsampling, repeated encoding would wear down
  // colour detail.
  heif.heif_encoder_set_parameter(encoder.get(), "chroma", "444");
  heif.heif_encoder_set_parameter(encoder.get(), "x265:pools",
                                  "none");  // or it starts a thread for each core
  return encoder;
}

HeifOwner<heif_image> MakeHeifImage(const HeifLibrary& heif, const DRImage& image) {
  const int width = int(image.width()), height = int(image.height());
  auto copy = HeifMake<heif_image>([&](auto out) {
    return heif.heif_image_create(width, height, heif_colorspace_RGB, heif_chroma_interleaved_RGBA, out);
  });
  if (!copy ||
      !HeifSucceeded(heif.heif_image_add_plane(copy.get(), heif_channel_interleaved, width, height, 8)))
    return nullptr;
  int rowBytes = 0;
  // libheif may pad its rows, so the copying goes by the stride it reports and not by width * 4.
  uint8_t* const pixels = heif.heif_image_get_plane(copy.get(), heif_channel_interleaved, &rowBytes);
  image.getStraightRGBA(pixels, rowBytes);
  return copy;
}

bool EncodeImage(const HeifLibrary& heif, heif_context* context, const DRImage& image,
                 const PLDictionary& properties) {
  // Checked before MakeHeifImage() narrows both sides to int and allocates the pixels.
  if (!DRImage::IsSizeToDecode(image.width(), image.height())) return false;
  const auto encoder = MakeEncoder(heif, context);
  const auto pixels = MakeHeifImage(heif, image);
  if (!encoder || !pixels) return false;
  const auto handle = HeifMake<heif_image_handle>([&](auto out) {
    return heif.heif_context_encode_image(context, pixels.get(), encoder.get(), nullptr, out);
  });
  // The Exif block is never empty, as it has at least a header and two directories. The XMP packet
  // can be, and is then left out.
  const std::string exif = WriteExifBlock(properties), xmp = WriteXMPPacket(properties);
  return handle &&
         HeifSucceeded(
             heif.heif_context_add_exif_metadata(context, handle.get(), exif.data(), int(exif.size()))) &&
         (xmp.empty() || HeifSucceeded(heif.heif_context_add_XMP_metadata(context, handle.get(), xmp.data(),
                                                                          int(xmp.size()))));
}

heif_error AppendToFile(heif_context*, const void* data, size_t size, void* file) {
  // Appending keeps the file in order if libheif delivers it in several pieces.
  std::copy_n(static_cast<const std::byte*>(data), size,
              std::back_inserter(*static_cast<std::vector<std::byte>*>(file)));
  return {heif_error_Ok, heif_suberror_Unspecified, ""};
}

}  // namespace

void DRImageDestination::add(const DRImage* image, const PLDictionary& properties) {
  const auto all = PLMake<PLMutableDictionary>(fContainerProperties.get());
  // Set after the container's entries, so the image's own win. This goes by top-level key: an
  // image with a {TIFF} dictionary of its own gets no single fields from the container's.
  for (const auto& entry : properties.entries()) all->set(entry.key, entry.value);
  fImages.emplace_back(PLShare(image), all);
}

TPLRef<PLData> DRImageDestination::finalize() const {
  const HeifLibrary& heif = HeifLibrary::Shared();
  if (!heif || fImages.empty()) return nullptr;
  const HeifOwner<heif_context> context(heif.heif_context_alloc());
  for (const auto& [image, properties] : fImages) {
    if (!EncodeImage(heif, context.get(), *image, *properties)) return nullptr;
  }
  std::vector<std::byte> file;
  heif_writer writer{.writer_api_version = 1, .write = AppendToFile};
  if (!HeifSucceeded(heif.heif_context_write(context.get(), &writer, &file))) return nullptr;
  return PLMake<PLData>(std::move(file));
}
