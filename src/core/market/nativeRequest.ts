import { nativeHttp } from "../../platform/nativeBridge";
import type { HttpClient } from "./httpClient";

const TIMEOUT_MS = 20_000;

/** A page can't ask the finance data service: other origins refuse its requests. The phone's shell can. */
export const nativeRequest: HttpClient = async (url, options = {}) => {
  const { status, data, headers } = await nativeHttp().request({
    url,
    method: options.method ?? "GET",
    connectTimeout: TIMEOUT_MS,
    readTimeout: TIMEOUT_MS,
    disableRedirects: options.followRedirects === false,
    responseType: options.responseType ?? "json",
    ...(options.headers && { headers: options.headers }),
    ...(options.query && { params: options.query }),
    ...(options.body !== undefined && { data: options.body }),
  });
  return { status, data, headers: headers ?? {} };
};
