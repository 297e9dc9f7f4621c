import { i18n } from '@/langs';
import type { MtsRefusal } from '../../common/transfers';
import { mesBox } from '../mesBox';

/** What people read of the media transfer server's codes. */
const TEXTS: Readonly<Record<MtsRefusal, () => string> & Record<number, () => string>> = {
  117: () => i18n.t('IM_MODULE.OV_File_Risk_Access_Failed'),
  201: () => i18n.t('IM_MODULE.OV_Source_Resource_Not_Exist'),
  202: () => i18n.t('IM_MODULE.OV_Resource_Has_Expired'),
  203: () => i18n.t('IM_MODULE.OV_Server_Notallow_Generate_ConversionFiles'),
  204: () => i18n.t('IM_MODULE.OV_Failed_Generate_Conversion_File'),
  205: () => i18n.t('IM_MODULE.OV_Conversion_File_Not_Exist'),
  206: () => i18n.t('IM_MODULE.OV_Server_Generate_Transcoding_Thumbnails'),
  301: () => i18n.t('IM_MODULE.OV_Invalid_File_Uploaded'),
  401: () => i18n.t('IM_MODULE.OV_Error_In_Upload_File_System'),
  402: () => i18n.t('IM_MODULE.OV_Upload_Parameter_Error'),
  403: () => i18n.t('IM_MODULE.OV_Failed_Download_File_System'),
  404: () => i18n.t('IM_MODULE.OV_Forward_File_System'),
  1002: () => i18n.t('IM_MODULE.OV_Session_Not_Exist'),
  1003: () => i18n.t('IM_MODULE.OV_ST_Authentication_Failed'),
};

/** Also stand for a transfer that ended without an answer. */
export const UPLOAD_BROKEN = 401;
export const DOWNLOAD_BROKEN = 403;

export function tellCode(code: number): void {
  const text = TEXTS[code];
  if (text) mesBox(text());
}
