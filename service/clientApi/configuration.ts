/*
 * Gives clients their configuration values, pictures and links to web pages. Each method calls
 * `call.account()` first, though none uses the account: the call throws when session or access
 * token don't hold, which turns the request away before an answer is made.
 */
import { backgroundAddresses } from '../web/backgrounds';
import { documentTitle } from '../web/documents';
import { feedbackTitle } from '../web/feedback';
import { wrongRequest, type Method } from './call';

/** Web pages that clients link to, by the kind of business that asks for them. */
const ROUTERS = [
  { routerKey: 'feedback_pageUrl', businessType: 'feedback', page: 'feedback', title: feedbackTitle },
  {
    routerKey: 'about_functionIntroduce',
    businessType: 'about',
    page: 'introduction',
    title: (locale: string) => documentTitle('introduction', locale),
  },
];

export const configurationMethods: Record<string, Method> = {
  'client.getConfig'(call) {
    call.account();
    return { configs: [{ key: 'PC_FeedBackLogServerSecretKey', value: call.context.record.secret('logservice') }] };
  },

  /** Pictures that tutors can put behind themselves. */
  'client.getImageList'(call) {
    call.account();
    return { images: backgroundAddresses(call.context) };
  },

  'client.routerList'(call) {
    call.account();
    // A sign's locale may hold anything but white space, so the address below needs it encoded.
    const { locale } = call.sign();
    const wanted = call.json('businessTypeList');
    if (!Array.isArray(wanted)) throw wrongRequest('businessTypeList is no list');
    // Entries that match no router are passed over: `["about", 7]` gives one router, and the order
    // is that of `ROUTERS`.
    const routers = ROUTERS.filter(({ businessType }) => wanted.includes(businessType));
    return {
      routers: routers.map(({ routerKey, businessType, page, title }) => ({
        routerKey,
        businessType,
        routerUrl: `${call.context.addresses.WEB}/${page}?language=${encodeURIComponent(locale)}`,
        routerName: title(locale),
      })),
    };
  },
};
