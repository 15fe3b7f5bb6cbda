const MIB = 1024 * 1024;

export const MAX_PICTURE_BYTES = 10 * MIB;
export const MAX_FILE_BYTES = 100 * MIB;

/** Whether a file is sent as a picture, which the model sees. Others are sent as files. */
export const isPicture = (mime: string): boolean => /^image\/(png|jpeg|gif|webp)$/i.test(mime);
