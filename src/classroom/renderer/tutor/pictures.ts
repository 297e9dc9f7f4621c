import { pictureTypeOf } from '@/common/pictureType';

const MB = 1024 * 1024;

interface PictureRule {
  types: readonly string[];
  /** MB. */
  largest: number;
}

/** Photos of an ID card. */
export const ID_PHOTO: PictureRule = { types: ['image/jpeg', 'image/png', 'image/bmp'], largest: 10 };
/** Certificates, and what proves that a lesson is bad. */
export const PROOF: PictureRule = { types: ['image/jpeg', 'image/png', 'image/gif'], largest: 5 };

/** It can still be sent when the file has been moved, or its stick pulled out. */
export const copyOf = async (file: File, name = file.name) => new File([await file.arrayBuffer()], name, { type: file.type });

/** What is wrong with a picture, going by its content and not by its name. */
export async function faultOf(file: File, { types, largest }: PictureRule): Promise<'type' | 'size' | undefined> {
  if (!types.includes((await pictureTypeOf(file)) ?? '')) return 'type';
  return file.size > largest * MB ? 'size' : undefined;
}
