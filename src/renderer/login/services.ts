import { Endpoints } from '@/common/login/endpoints';
import { SignService } from '@/common/login/signService';
import { alertReLogin } from './commonUtil';
import { LoginHelper } from './loginHelper';
import { createRefreshAT } from './refreshAT';

/** What every window has of the sign-in: the client API, the request signature and the renewal of the token. */
export const endpoints = new Endpoints();
export const signService = new SignService(endpoints);
export const loginHelper = new LoginHelper(endpoints, signService);
export const refreshAT = createRefreshAT(loginHelper, () => void alertReLogin());
