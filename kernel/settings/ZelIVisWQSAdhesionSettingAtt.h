/*
 * Declares an abstract interface over five on/off settings, each with the same four calls: read
 * the value, write it, report on it through a ZelSettingInfo, and lock it. Results come back
 * through parameters, and the HRESULT tells whether the call worked. The class keeps no data of
 * its own.
 */
#pragma once

#include "platform/framework/ZelBaseUnknown.h"

// Declaring the name is enough here because only pointers to it are passed; code that looks inside
// one needs its full definition.
class ZelSettingInfo;

// Which adhesions the user requests for Wqs files, for settings dialogs: 0 or 1 each.
inline constexpr IID IID_ZelIVisWQSAdhesionSettingAtt = {
    3335171773, 0xE7CB, 0x491F, {0x94, 0xA2, 0xBE, 0x06, 0x6B, 0xF1, 0x81, 0x46}};
class ZelIVisWQSAdhesionSettingAtt : public ZelBaseUnknown {
    ZEL_INTERFACE(ZelIVisWQSAdhesionSettingAtt, IID_ZelIVisWQSAdhesionSettingAtt)

    virtual HRESULT GetYx_Model_CommentPage(unsigned char& value) = 0;
    // An argument is narrowed to unsigned char before the call, so 256 would arrive as 0.
    virtual HRESULT SetYx_Model_CommentPage(unsigned char value) = 0;
    virtual HRESULT GetYx_Model_CommentPageInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetYx_Model_CommentPageLock(unsigned char on) = 0;

    virtual HRESULT GetYx_Model_Qzv(unsigned char& value) = 0;
    virtual HRESULT SetYx_Model_Qzv(unsigned char value) = 0;
    virtual HRESULT GetYx_Model_QzvInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetYx_Model_QzvLock(unsigned char on) = 0;

    virtual HRESULT GetKq_MBQ(unsigned char& value) = 0;
    virtual HRESULT SetKq_MBQ(unsigned char value) = 0;
    virtual HRESULT GetKq_MBQInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetKq_MBQLock(unsigned char on) = 0;

    virtual HRESULT GetYxKq_RWK(unsigned char& value) = 0;
    virtual HRESULT SetYxKq_RWK(unsigned char value) = 0;
    virtual HRESULT GetYxKq_RWKInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetYxKq_RWKLock(unsigned char on) = 0;

    virtual HRESULT GetVoxels(unsigned char& value) = 0;
    virtual HRESULT SetVoxels(unsigned char value) = 0;
    virtual HRESULT GetVoxelsInfo(ZelSettingInfo* info) = 0;
    virtual HRESULT SetVoxelsLock(unsigned char on) = 0;
};
