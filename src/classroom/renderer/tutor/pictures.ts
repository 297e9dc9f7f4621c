import { onScopeDispose, watch } from 'vue';
import { pictureTypeOf } from '@/common/pictureType';
import { useClassroomStore } from '../server/store';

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

/** For a page of the application: while there are photos, whoever leaves it is asked first. */
export function guardPhotos(hasPhotos: () => boolean): void {
  const store = useClassroomStore();
  watch(hasPhotos, (has) => (store.hasChosenPhotos = has));
  onScopeDispose(() => (store.hasChosenPhotos = false));
}
