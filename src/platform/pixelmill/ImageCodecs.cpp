/*
 * Decodes PNG with Cairo, JPEG and TIFF with gdk-pixbuf, and encodes PNG with Cairo.
 * DRImageDecode() goes by the type it is given and not by the file's contents. Both decoders put
 * the declared size to DRImageIsSizeToDecode() before the pixels are decoded, so a small file
 * can't demand a huge image. Without gdk-pixbuf, JPEG and TIFF give null.
 */
#include "platform/pixelmill/ImageCodecs.h"

#include <gdk-pixbuf/gdk-pixbuf.h>

#include <algorithm>

#include "platform/facereader/TableView.h"
#include "platform/kindtags/Kindtags.h"
#include "platform/system/OptionalLibrary.h"

namespace {

// PNG puts the IHDR chunk right after the signature, so the size can be read before decoding. The
// struct is laid over the file's bytes and must have no padding, hence the assertion on its size.
struct PNGBeginning {
  std::byte signature[8];
  BE32 chunkLength, chunkType;
  BE32 width, height;
};
static_assert(sizeof(PNGBeginning) == 24);

TPLRef<DRImage> DecodePNG(TableView file) {
  const auto* header = file.record<PNGBeginning>();
  if (!header || header->chunkType != Tag("IHDR") ||
      !DRImageIsSizeToDecode(header->width, header->height, file.size()))
    return nullptr;
  const auto read = [](void* closure, unsigned char* bytes, unsigned count) {
    // This is the caller's own view, shortened by each read so that the next one continues where
    // it ended. The header stays valid, as it points to the bytes and not to the view.
    TableView& rest = *static_cast<TableView*>(closure);
    if (!rest.holds(0, count)) return CAIRO_STATUS_READ_ERROR;
    std::copy_n(rest.bytes().begin(), count, reinterpret_cast<std::byte*>(bytes));
    rest = rest.from(count);
    return CAIRO_STATUS_SUCCESS;
  };
  const CairoSurface decoded(cairo_image_surface_create_from_png_stream(read, &file));
  if (cairo_surface_status(decoded.get()) != CAIRO_STATUS_SUCCESS) return nullptr;
  // Cairo chooses the pixel format by the file.
  const auto image = DRImage::MakeBlank(header->width, header->height);
  if (!image) return nullptr;
  const CairoContext cr(cairo_create(image->surface().get()));
  // Replaces the blank pixels, alpha included, instead of blending with them.
  cairo_set_operator(cr.get(), CAIRO_OPERATOR_SOURCE);
  cairo_set_source_surface(cr.get(), decoded.get(), 0, 0);
  cairo_paint(cr.get());
  return image;
}

struct PixbufLibrary : OptionalLibrary {
  static const PixbufLibrary& Shared() {
    static const PixbufLibrary library;
    return library;
  }
  PixbufLibrary() : OptionalLibrary({"libgdk_pixbuf-2.0.so.0"}) {}

  OPTIONAL_FUNCTION(gdk_pixbuf_loader_new_with_type);
  OPTIONAL_FUNCTION(gdk_pixbuf_loader_set_size);
  OPTIONAL_FUNCTION(gdk_pixbuf_loader_write);
  OPTIONAL_FUNCTION(gdk_pixbuf_loader_close);
  OPTIONAL_FUNCTION(gdk_pixbuf_loader_get_pixbuf);
  OPTIONAL_FUNCTION(gdk_pixbuf_get_width);
  OPTIONAL_FUNCTION(gdk_pixbuf_get_height);
  OPTIONAL_FUNCTION(gdk_pixbuf_get_rowstride);
  OPTIONAL_FUNCTION(gdk_pixbuf_get_has_alpha);
  OPTIONAL_FUNCTION(gdk_pixbuf_read_pixels);
  OPTIONAL_FUNCTION(g_signal_connect_data);
  OPTIONAL_FUNCTION(g_object_unref);
  OPTIONAL_FUNCTION(g_clear_error);
};

// A loader that is asked for no pixels gives up before it allocates any.
void RefuseHugeImage(GdkPixbufLoader* loader, int width, int height, void* fileSize) {
  if (!DRImageIsSizeToDecode(width, height, *static_cast<size_t*>(fileSize)))
    PixbufLibrary::Shared().gdk_pixbuf_loader_set_size(loader, 0, 0);
}

TPLRef<DRImage> DecodeWithPixbuf(std::span<const std::byte> file, const char* format, DRImage::Alpha alpha) {
  const PixbufLibrary& gdk = PixbufLibrary::Shared();
  GdkPixbufLoader* const loader =
      gdk && !file.empty() ? gdk.gdk_pixbuf_loader_new_with_type(format, nullptr) : nullptr;
  if (!loader) return nullptr;
  // The signal handler gets the address of this variable, so it must last as long as the loader
  // can emit the signal.
  size_t fileSize = file.size();
  gdk.g_signal_connect_data(loader, "size-prepared", G_CALLBACK(RefuseHugeImage), &fileSize, nullptr,
                            GConnectFlags());
  GError* error = nullptr;
  // A failed writing closes the loader.
  const bool isWhole = gdk.gdk_pixbuf_loader_write(loader, reinterpret_cast<const guchar*>(file.data()),
                                                   file.size(), &error) &&
                       gdk.gdk_pixbuf_loader_close(loader, &error);
  TPLRef<DRImage> image;
  if (const GdkPixbuf* const pixels = isWhole ? gdk.gdk_pixbuf_loader_get_pixbuf(loader) : nullptr) {
    image = DRImage::MakeFromRGBA(gdk.gdk_pixbuf_get_width(pixels), gdk.gdk_pixbuf_get_height(pixels),
                                  gdk.gdk_pixbuf_get_rowstride(pixels), gdk.gdk_pixbuf_read_pixels(pixels),
                                  gdk.gdk_pixbuf_get_has_alpha(pixels) ? alpha : DRImage::Alpha::None);
  }
  gdk.g_clear_error(&error);
  // The loader owns the pixbuf, so it is released only after the image has been made.
  gdk.g_object_unref(loader);
  return image;
}

}  // namespace

bool DRImageIsSizeToDecode(int64_t width, int64_t height, size_t fileSize) {
  // Files may have 2^20 pixels whatever their length, and longer ones 256 for each byte. 10,000
  // bytes allow 2,560,000 pixels, or 1600 x 1600; 1,000 bytes would give 256,000, so the fixed
  // amount applies. The sides are checked first, before they are multiplied.
  constexpr int64_t kFewPixels = 1 << 20, kMostPixelsOfByte = 256;
  return DRImage::IsSizeToDecode(width, height) &&
         width * height <= std::max(kFewPixels, kMostPixelsOfByte * int64_t(fileSize));
}

TPLRef<DRImage> DRImageDecode(std::span<const std::byte> file, const PLString* type) {
  if (PLEqual(type, kKTTypePNG)) return DecodePNG(file);
  if (PLEqual(type, kKTTypeJPEG)) return DecodeWithPixbuf(file, "jpeg", DRImage::Alpha::Straight);
  // Unlike its other loaders, that for TIFF leaves the colours as libtiff gives them.
  if (PLEqual(type, kKTTypeTIFF)) return DecodeWithPixbuf(file, "tiff", DRImage::Alpha::Premultiplied);
  // HEIC ends here as well; DRImageSource reads those files.
  return nullptr;
}

TPLRef<PLData> DRImageEncodePNG(const DRImage& image) {
  std::vector<std::byte> file;
  // Cairo delivers the PNG in pieces, which are appended in order.
  const auto write = [](void* closure, const unsigned char* data, unsigned count) {
    const auto bytes = std::as_bytes(std::span(data, count));
    std::ranges::copy(bytes, std::back_inserter(*static_cast<std::vector<std::byte>*>(closure)));
    return CAIRO_STATUS_SUCCESS;
  };
  if (cairo_surface_write_to_png_stream(image.surface().get(), write, &file) != CAIRO_STATUS_SUCCESS)
    return nullptr;
  return PLMake<PLData>(std::move(file));
}
