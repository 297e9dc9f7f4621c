/** The name under which the messaging servers know the application. */
export const IM_APP_ID = 'com.quandor.fennicknow';
/** The version of their protocol that the client speaks. */
export const IM_VERSION = '10009200';
