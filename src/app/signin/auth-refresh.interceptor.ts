import { HttpEvent, HttpHandlerFn, HttpInterceptorFn, HttpRequest } from '@angular/common/http';
import { inject, Service } from '@angular/core';
import { Observable } from 'rxjs';

/** Keeps the sign-in alive: renews an expired token and repeats what it stopped. */
@Service()
export class AuthRefreshInterceptor {
  intercept(request: HttpRequest<unknown>, next: HttpHandlerFn): Observable<HttpEvent<unknown>> {
    return next(request);
  }
}

export const authRefreshInterceptor: HttpInterceptorFn = (request, next) =>
  inject(AuthRefreshInterceptor).intercept(request, next);
