// Channel information and members of the page's IM client, for views and services that hold no client themselves.
import * as info from '@/imClient/cache/channelInfo';
import * as members from '@/imClient/cache/subscribers';
import type { ImClient } from '@/imClient/ImClient';
import { currentImRuntime } from './currentImRuntime';

/**
 * Makes a function that puts the page's client before the arguments it is given. The client is
 * looked up inside the returned function, at each call. Looked up outside, importing this module
 * would already create one, and every call after a replacement would still go to the old client.
 */
function bound<Values extends unknown[], Result>(operation: (im: ImClient, ...values: Values) => Result) {
  return (...values: Values) => operation(currentImRuntime(), ...values);
}

/**
 * A call with a channel thus becomes getImChannelInfo(client, channel), with the argument and
 * result types carried over.
 */
export const getCurrentImChannelInfo = bound(info.getImChannelInfo);
export const fetchCurrentImChannelInfo = bound(info.fetchImChannelInfo);
export const getPendingCurrentImChannelInfoFetch = bound(info.getPendingImChannelInfoFetch);
export const getPendingCurrentImChannelInfoFetches = bound(info.getPendingImChannelInfoFetches);
export const deleteCurrentImChannelInfo = bound(info.deleteImChannelInfo);
export const setCurrentImChannelInfoCache = bound(info.setImChannelInfoCache);
export const notifyCurrentImChannelInfoListeners = bound(info.notifyImChannelInfoListeners);
/**
 * The listener goes to the client present at the time of the call. Nothing here moves it to a
 * successor, so whoever outlives a replacement has to add it again.
 */
export const addCurrentImChannelInfoListener = bound(info.addImChannelInfoListener);

export const getCurrentImChannelSubscribers = bound(members.getImChannelSubscribers);
export const getCurrentImChannelSubscriberOfMe = bound(members.getImChannelSubscriberOfMe);
export const isShutOutOfCurrentImChannel = bound(members.isShutOutOf);
export const syncCurrentImChannelSubscribers = bound(members.syncImChannelSubscribers);
export const getCurrentImChannelSubscribersCacheRaw = bound(members.getImChannelSubscribersCacheRaw);
export const setCurrentImChannelSubscribersCache = bound(members.setImChannelSubscribersCache);
export const addCurrentImSubscriberChangeListener = bound(members.addImSubscriberChangeListener);
export const notifyCurrentImSubscriberChangeListeners = bound(members.notifyImSubscriberChangeListeners);

/**
 * These three take the channel first and no client, so they are passed on as they are. Bound like
 * the others, they would get a client in the channel's place.
 */
export const markCurrentImChannelSubscribersLocallyRemoved = members.markImChannelSubscribersLocallyRemoved;
export const clearCurrentImChannelSubscribersLocallyRemoved = members.clearImChannelSubscribersLocallyRemoved;
export const getCurrentImChannelLocallyRemovedSubscriberUids = members.getImChannelLocallyRemovedSubscriberUids;
