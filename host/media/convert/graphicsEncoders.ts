/** How the converter hands pictures to the graphics hardware. */
export interface GraphicsEncoder {
  name: string;
  /** Arguments that open the device; none where the encoder finds it. */
  device: readonly string[];
  /** The last steps of the filter: it takes pictures from memory of its own or in one form. */
  upload: string;
  arguments: readonly string[];
}

const plain = (name: string, ...options: string[]): GraphicsEncoder => ({
  name,
  device: [],
  upload: 'format=nv12',
  arguments: ['-c:v', `h264_${name}`, ...options],
});

const uploading = (name: string, upload: string, ...options: string[]): GraphicsEncoder => ({
  ...plain(name, ...options),
  device: ['-init_hw_device', `${name}=graphics`, '-filter_hw_device', 'graphics'],
  upload: `format=nv12,${upload}`,
});

/** The best first. */
export const GRAPHICS_ENCODERS: Partial<Record<NodeJS.Platform, readonly GraphicsEncoder[]>> = {
  linux: [
    plain('nvenc', '-preset', 'p3', '-cq', '22'),
    uploading('vaapi', 'hwupload', '-qp', '21'),
    uploading('qsv', 'hwupload=extra_hw_frames=64', '-global_quality', '21'),
  ],
  darwin: [plain('videotoolbox', '-realtime', '1', '-b:v', '12M')],
  win32: [
    plain('nvenc', '-preset', 'p3', '-cq', '22'),
    plain('qsv', '-global_quality', '21'),
    plain('amf', '-quality', 'speed', '-b:v', '12M'),
  ],
};
