/*
 * Extends the tab base with an empty template and no own members.
 */
import { Component } from '@angular/core';
import { ProjectTabBase } from '../project-tab.base';

@Component({ selector: 'app-client-project-payment', template: '' })
export class ClientProjectPaymentComponent extends ProjectTabBase {}
