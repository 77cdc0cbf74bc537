/** Pictures for `openCaptureStream` come from `https://<this>.invalid/`; the page's policy must allow it. */
export const CAPTURE_HOST = 'orbelo-capture';

/** Each picture is a JPEG behind four 16-bit numbers: width and height of the whole, then its place in it. */
export const PICTURE_HEADER_BYTES = 8;
