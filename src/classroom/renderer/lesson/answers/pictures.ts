import { onScopeDispose, reactive } from 'vue';
import { ACCOUNT } from '@/framework/common/account';
import { injector } from '@/framework/renderer';
import { i18n } from '@/langs';
import { handleNumberLocale } from '@/langs/digits';
import { toast } from '@/ui/toast';
import { ANSWER_PICTURES } from '../../../common/toollets';
import { tellError } from '../../components/tell';
import { api } from '../../server/api';
import { faultOf } from '../../tutor/pictures';

const RULE = { types: ['image/jpeg', 'image/png', 'image/bmp', 'image/gif'], largest: ANSWER_PICTURES.largest };

export interface AnswerPicture {
  file: File;
  /** For showing it here. */
  address: string;
  state: 'loading' | 'loaded' | 'failed';
  /** Where the tutor's tool finds it. */
  url: string;
}

async function upload(file: File): Promise<string> {
  const { accessToken, sessionId } = injector.get(ACCOUNT)!.getAT();
  const form = new FormData();
  form.append('method', 'client.publicFileUpload');
  form.append('authorization', JSON.stringify({ serviceToken: sessionId, accessToken }));
  form.append('file', file);
  form.append('fileSize', String(file.size));
  const { rtnCode, downloadUrl } = (await api.textValidate(form)).data;
  if (rtnCode !== 0 || !downloadUrl) throw new Error(`The picture was refused with code ${rtnCode}`);
  return downloadUrl;
}

/** The pictures for an answer. Each is uploaded at once, so that the answer only names them. */
export function createPictures() {
  const pictures = reactive<AnswerPicture[]>([]);

  async function load(picture: AnswerPicture): Promise<void> {
    picture.state = 'loading';
    try {
      picture.url = await upload(picture.file);
      picture.state = 'loaded';
    } catch {
      picture.state = 'failed';
    }
  }

  function remove(picture: AnswerPicture): void {
    URL.revokeObjectURL(picture.address);
    pictures.splice(pictures.indexOf(picture), 1);
  }

  onScopeDispose(() => [...pictures].forEach(remove));

  return {
    pictures,
    load,
    remove,

    async add(file: File): Promise<void> {
      const fault = await faultOf(file, RULE);
      if (fault === 'size') {
        return toast(i18n.t('KVT_Liveportal_Application_PicTooBig', [handleNumberLocale(RULE.largest)]), 'error');
      }
      if (fault) return tellError('KVT_Liveportal_Application_PicNotIdentify');
      if (pictures.length >= ANSWER_PICTURES.most) return undefined;
      pictures.push({ file, address: URL.createObjectURL(file), state: 'loading', url: '' });
      return load(pictures.at(-1)!);
    },

    /** As the tutor's tool gets them. */
    describe: () =>
      pictures.map(({ file: { name, size, type }, url }) => ({
        extension: type.slice(type.indexOf('/') + 1),
        name,
        size,
        downloadInfo: { url },
      })),
  };
}

export type Pictures = ReturnType<typeof createPictures>;
