#pragma once

/// While it lives, this thread reads and writes numbers with a point, whatever the locale. Guards nest.
class QRTCNumbers
{
public:
    QRTCNumbers();
    ~QRTCNumbers(); ///< the former locale is back
    QRTCNumbers(const QRTCNumbers&) = delete;
    QRTCNumbers& operator=(const QRTCNumbers&) = delete;

private:
    void* _former;  // what this thread used
    void* _pointed; // the same with the numbers of the C locale
};
