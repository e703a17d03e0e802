import {
  HttpErrorResponse,
  HttpEventType,
  HttpHandlerFn,
  HttpResponse,
} from '@angular/common/http';
import { InjectionToken } from '@angular/core';
import { Observable } from 'rxjs';

/**
 * The end of the road for uploads. The app's other requests go by `fetch`, which can't tell how much it has sent; and
 * Angular's own way to do that would make the first script larger.
 */
export const UPLOAD_BACKEND = new InjectionToken<HttpHandlerFn>('upload backend', {
  factory: () => sendWithProgress,
});

const sendWithProgress: HttpHandlerFn = (request) =>
  new Observable((events) => {
    const { method, url, headers } = request;
    const xhr = new XMLHttpRequest();
    xhr.open(method, url);
    xhr.responseType = 'json';
    for (const name of headers.keys()) xhr.setRequestHeader(name, headers.get(name) ?? '');
    const type = request.detectContentTypeHeader();
    if (type) xhr.setRequestHeader('Content-Type', type);

    xhr.upload.onprogress = ({ loaded, total }) =>
      events.next({ type: HttpEventType.UploadProgress, loaded, total });
    xhr.onloadend = () => {
      const { status, response } = xhr;
      if (status < 200 || status > 299) {
        return events.error(new HttpErrorResponse({ status, url, error: response }));
      }
      events.next(new HttpResponse({ status, url, body: response }));
      events.complete();
    };
    xhr.send(request.serializeBody() as XMLHttpRequestBodyInit);
    return () => xhr.abort();
  });
